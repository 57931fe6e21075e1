// Every call with the commands that it sends, by the numbers of the module's manual.
#include "tests/modules/traffic.h"
#include "tests/modules/vmxt7163/fixture.h"

#define CALL(name, ...) test::Call(#name "(" #__VA_ARGS__ ")", vmxt7163_##name __VA_OPT__(, ) __VA_ARGS__)

using test::out;
using test::real;

namespace {

struct K7163Traffic : K7163, test::Traffic {
    K7163Traffic() : Traffic(*module, "dsp ", vmxt7163_error_query, session) {}
};

} // namespace

TEST_F(K7163Traffic, Settings) {
    sends(CALL(chanBitRateImm, 2e8), "100 " + real(2e8f) + "; 1001; 1003", "chan_bit_rate_imm();");
    sends(CALL(chanBitRate_Q, out), "");
    sends(CALL(chanBitRateRang_Q, out, out), "");
    sends(CALL(clocRefSour, 3), "110 3", "cloc_ref_sour();");
    sends(CALL(clocOutSour, 1), "120 1");
    sends(CALL(vcoFreq, 3.2e9), "1000 " + real(3.2e9f), "vco_freq();");
    sends(CALL(vcoFreq_Q, out), "1001", "vco_freq_Q();");
    fails(CALL(vcoFreq, 1.29e9), 0xBFFC0D13, "vco_freq();");
    sends(CALL(vcoFreqDiv, 32), "1002 32", "vco_freq_div();");
    sends(CALL(vcoFreqDiv_Q, out), "1003", "vco_freq_div_Q();");
    sends(CALL(selPatt, 2), "1020 2", "sel_patt();");
    sends(CALL(repPatt, 5), "1030 5");
    sends(CALL(chirPatt, 3, 9), "1032 3 9", "chir_patt();");
    sends(CALL(chirPatt_Q, out, out), "");
    sends(CALL(pranPatt, 131, 7), "1034 131 7", "pran_patt();");
    sends(CALL(blockPatt, 3, "110"), "1038 4; 1036 3 3", "block_patt(); "); // the reset's was the fourth pattern
    sends(CALL(blockPatt_Q, out, out), "");
    sends(CALL(prePatt, 4, 16), "1040 4 16", "pre_patt();");
    sends(CALL(preDataPol, 1), "1042 1");
    sends(CALL(postDataPol, 1), "1044 1");
    sends(CALL(trigSour, 10), "1060 10");
    sends(CALL(gateDel, 3.3e-9), "1080 3", "gate_del();");
    sends(CALL(gateAper, 1e-6), "1082 1000", "gate_aper();");
    sends(CALL(gateDest, 2), "1084 2");
    sends(CALL(dataDel, 2e-6), "1086 2000", "data_del();");
    sends(CALL(dataAper, 3e-6), "1088 3000", "data_aper();");
    sends(CALL(dataDelOffset, 4e-8), "1090 40; 1086 43", "data_del_offset(); ");
    sends(CALL(dataDelOffset_Q, out), "1091", "data_del_offset_Q(); ");
    sends(CALL(dataAperOffset, -5e-8), "1092 -50; 1088 950", "data_aper_offset(); ");
    sends(CALL(dataAperOffset_Q, out), "1093", "data_aper_offset_Q(); ");
    sends(CALL(gateContMode, 1), "1095 1");
    sends(CALL(segLoopMode, 7), "550 1", "seg_loop_mode(); ");
    sends(CALL(segLoopMode_Q, out), "551");
    sends(CALL(writeDataPolMode, 1), "560 1");
    sends(CALL(writeDataPolMode_Q, out), "561", "write_data_pol_mode_Q(); ");
}

TEST_F(K7163Traffic, DataSegments) {
    const std::uint8_t block[] = {0xC0};
    sends(CALL(segErase, out, 1), "601 1 1", "seg_erase(); ");
    sends(CALL(segRep, out, 9), "601 2 9", "seg_rep(); ");
    sends(CALL(segChir, out, 2, 5), "601 3 2 5", "seg_chir(); ");
    sends(CALL(segPran, out, 137, 7, 2), "601 4 137 7 2", "seg_pran(); ");
    sends(CALL(segHarmElim, out), "601 5", "seg_harm_elim(); ");
    sends(CALL(segBloc, out, 4, block), "601 6 4 3", "seg_bloc(); ");
    sends(CALL(segErase_Q, 1, out), "602 1 1", "seg_erase_Q(); ");
    sends(CALL(segRep_Q, 2, out), "602 2 2", "seg_rep_Q(); ");
    sends(CALL(segChir_Q, 3, out, out), "602 3 3", "seg_chir_Q(); ");
    sends(CALL(segPran_Q, 4, out, out, out), "602 4 4", "seg_pran_Q(); ");
    sends(CALL(segBloc_Q, 6, out, out), "602 6 6");
    sends(CALL(segCle, 1), "603 1");
    sends(CALL(segRep, out, 3), "601 2 3");
    sends(CALL(segRep_Q, 1, out), "602 1 2");
    sends(CALL(segDataSel, 2), "604 2");
    sends(CALL(segDataSel_Q, out), "605");
    sends(CALL(segType_Q, 3, out), "606 3");
    sends(CALL(segChanBitData_Q, 6, out, out), "607 6", "seg_chan_bit_data_Q(); ");
}

TEST_F(K7163Traffic, SegmentsSequencesAndStarts) {
    const double rate[] = {1e8}, seconds[] = {1e-6, 2e-6};
    const std::int16_t numbers[] = {256}, points[] = {2};
    std::uint32_t kinds[6] = {}, sequence = 0;
    // The module numbers what it creates from 1 on, and the reset has made four patterns.
    sends(CALL(seqSegChanBitRate, kinds, 1, rate), "511 1 1 " + real(1e8f), "seq_seg_chan_bit_rate(); ");
    sends(CALL(seqSegDataSeg, kinds + 1, 1, numbers), "511 2 1 256", "seq_seg_data(); ");
    sends(CALL(seqSegGateDel, kinds + 2, 2, seconds), "511 3 2 1000 2000", "seq_seg_gate_del(); ");
    sends(CALL(seqSegGateAper, kinds + 3, 1, seconds), "511 4 1 1000", "seq_seg_gate_aper(); ");
    sends(CALL(seqSegDataDel, kinds + 4, 1, seconds), "511 5 1 1000", "seq_seg_data_del(); ");
    sends(CALL(seqSegDataAper, kinds + 5, 1, seconds), "511 6 1 1000", "seq_seg_data_aper(); ");
    sends(CALL(seqSegChanBitRateRedef, kinds[0], 1, rate), "512 5 1 1 " + real(1e8f));
    sends(CALL(seqSegDataSegRedef, kinds[1], 1, numbers), "512 6 2 1 256");
    sends(CALL(seqSegGateDelRedef, kinds[2], 1, seconds), "512 7 3 1 1000");
    sends(CALL(seqSegGateAperRedef, kinds[3], 1, seconds), "512 8 4 1 1000");
    sends(CALL(seqSegDataDelRedef, kinds[4], 1, seconds), "512 9 5 1 1000");
    sends(CALL(seqSegDataAperRedef, kinds[5], 1, seconds), "512 10 6 1 1000");
    sends(CALL(seqSegChanBitRate_Q, kinds[0], out, out), "");
    sends(CALL(seqSegDataSeg_Q, kinds[1], out, out), "");
    sends(CALL(seqSegGateDel_Q, kinds[2], out, out), "");
    sends(CALL(seqSegGateAper_Q, kinds[3], out, out), "");
    sends(CALL(seqSegDataDel_Q, kinds[4], out, out), "");
    sends(CALL(seqSegDataAper_Q, kinds[5], out, out), "");
    sends(CALL(seq, &sequence, 1, points, kinds, kinds + 1, kinds + 2, kinds + 3, kinds + 4, kinds + 5),
          "500 1; 501 11 2 5 6 7 8 9 10", "seq(); defineSeq");
    sends(CALL(seq_Q, sequence, out, out, out, out, out, out, out, out), "");
    sends(CALL(initImmSeq, sequence), "901 11; 900 11", "init_imm_seq();");
    sends(CALL(wai), "");
    sends(CALL(seqDel, sequence), "504 11");
    sends(CALL(seqSegChanBitRateDel, kinds[0]), "514 5 1");
    sends(CALL(seqSegDataSegDel, kinds[1]), "514 6 2");
    sends(CALL(seqSegGateDelDel, kinds[2]), "514 7 3");
    sends(CALL(seqSegGateAperDel, kinds[3]), "514 8 4");
    sends(CALL(seqSegDataDelDel, kinds[4]), "514 9 5");
    sends(CALL(seqSegDataAperDel, kinds[5]), "514 10 6");

    sends(CALL(trigCoun, -1), "");
    sends(CALL(initImm), "1074; 1070 -1", "init_imm();");
    sends(CALL(trigImm), "1071", "trig_imm();");
    sends(CALL(abor), "");
    sends(CALL(initFrun), "1072", "init_frun(); ");
    sends(CALL(aborFrun), "1073", "abort_frun();");
    sends(CALL(close), "");
}

TEST_F(K7163Traffic, Service) {
    const std::int32_t settings[] = {4, 5};
    const double delays[] = {0.5, 0.25};
    const std::uint32_t words[] = {7, 8};
    std::int32_t count = 0;
    sends(CALL(diagWritGate), "20 3", "diag_writ_gate(); ");
    sends(CALL(diagChanClock), "20 4", "diag_chan_cloc(); ");
    sends(CALL(diagPattMem), "20 5", "diag_patt_mem(); ");
    sends(CALL(calSkewExec, 1e9, 3), "1130 " + real(1e9f) + " 3");
    sends(CALL(calSkewStat, 2), "1131 2");
    sends(CALL(calSkewStat_Q, out), "1132");
    sends(CALL(calSkewSour, 2), "1133 2");
    sends(CALL(calSkewSour_Q, out), "1134");
    sends(CALL(calSkewThr, 0.5), "1135 " + real(0.5f));
    sends(CALL(calSkewThr_Q, out), "1136", "cal_skew_thr_Q(); ");
    sends(CALL(calSkewDel, -3), "1137 -3");
    sends(CALL(calSkewDel_Q, out), "1138");
    sends(CALL(calSkewDelVal, 2047), "1139 2047");
    sends(CALL(calSkewDelVal_Q, out), "1140");
    sends(CALL(calSkewDelSweRangAuto, 1), "1141 1");
    sends(CALL(calSkewDelSweRangAuto_Q, out), "1142");
    sends(CALL(calSkewDelSweRang, 1, 2), "1143 " + real(1) + " " + real(2));
    sends(CALL(calSkewDelSweRang_Q, out, out), "1144");
    sends(CALL(calSkewInt, 60), "1145 60");
    sends(CALL(calSkewInt_Q, out), "1146");
    sends(CALL(calSkewRes_Q, out, out, out, out, out, out), "1147", "cal_skew_res_Q(); ");
    sends(CALL(calSkewList_Q, out, &count, out, out, out), "1148", "cal_skew_list_Q(); ");
    sends(CALL(writeCalData), "1121", "save_caldata_to_flash(); ");
    sends(CALL(calDataProgDelCsum, 9), "1122 9", "caldata_progdel_csum(); ");
    sends(CALL(calDataProgDel, 2, settings, delays), "1123 2 4 5 " + real(0.5f) + " " + real(0.25f),
          "caldata_progdel(); ");
    sends(CALL(calDataProgDel_Q, &count, out, out), "1124", "caldata_progdel_Q(); ");
    sends(CALL(dcBus_Q, 2, out), "1100 2", "dc_bus_Q();");
    sends(CALL(selDcBus, 3), "1101 3", "sel_dc_bus();");
    sends(CALL(dcBusAd_Q, out), "1103", "dc_bus_ad_Q();");
    sends(CALL(tickCount_Q, out), "1150", "tick_count_Q(); ");
    sends(CALL(outpPortAux, -2), "1160 -2", "output_aux_port(); ");
    sends(CALL(outpPortAux_Q, out), "1161");
    sends(CALL(temp_Q, 1, out), "1170 1", "temp_Q(); ");
    sends(CALL(skewMonAd_Q, 8, out), "1171 8", "skew_mon_ad_Q();");
    sends(CALL(parenWrite, 63, 5), "1010 63 5", "paren_write();");
    sends(CALL(parenRead, 63, out), "1011 63", "paren_read();");
    sends(CALL(loadFreq), "1012", "load_freq();");
    sends(CALL(patMem, 2, 100, words), "1050 2 100 7 8", "pat_mem();");
    sends(CALL(patMem_Q, 2, 100, out), "1051 2 100", "pat_mem_Q();");
    EXPECT_STATUS(vmxt7163_self_test(session, out, nullptr), 0xBFFC0D13);
    EXPECT_STATUS(vmxt7163_init(kResource, 1, 0, nullptr), 0xBFFC0D13);
}

TEST_F(K7163Traffic, ReturnCodesBecomeStatuses) {
    const std::pair<std::int16_t, std::uint32_t> cases[] = {
        {-1, 0xBFFC0D31},  {-2, 0xBFFC0D20},  {-3, 0xBFFC0D11},  {-10, 0xBFFC0D41}, {-11, 0xBFFC0D13},
        {-12, 0xBFFC0D43}, {-13, 0xBFFC0D12}, {-14, 0xBFFC0D45}, {-15, 0xBFFC0D46}, {-20, 0xBFFC0D51},
        {-21, 0xBFFC0D52}, {-22, 0xBFFC0D53}, {-23, 0xBFFC0D54}, {-24, 0xBFFC0D55}, {-25, 0xBFFC0D56},
        {-29, 0xBFFC0D59}, {-30, 0xBFFC0D61}, {-40, 0xBFFC0D91}, {-41, 0xBFFC0D81}, {-50, 0xBFFC0D72},
        {-51, 0xBFFC0D73}, {-52, 0xBFFC0D74}, {-53, 0xBFFC0D75}, {-54, 0xBFFC0D76}, {-100, 0xBFFC0D35},
        {-16, 0xBFFC0D39}, {-26, 0xBFFC0D39}, {-99, 0xBFFC0D39}, {1, 0xBFFC0D39}};
    for (auto [code, status] : cases) {
        refuse(code);
        fails(CALL(loadFreq), status, "load_freq();", "1012");
    }
}
