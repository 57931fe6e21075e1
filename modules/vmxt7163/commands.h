// The commands of a K7163 as its manual lists them: how each number travels, its range and its value after a reset.
// CommandPort runs every row; what needs more has a member of CVmxt7163.
#pragma once

#include "modules/common/dsp/command.h"

namespace modules::k7163 {

using enum Form;

inline constexpr double kLowestBitRate = 1e6, kHighestBitRate = 3e9, kHighestBitRateOfRevisionC = 1.9e9;
inline constexpr double kMostDelay = 0.026, kLeastAperture = 5e-8;
inline constexpr double kMostOffset = 2.147483647; // what 32 bits of signed nanoseconds hold
inline constexpr int kMostPatternBits = 130496, kDataSegments = 256;

// clang-format off

// Clocks                number  refused as                      lowest  highest  at reset  outside               query
inline constexpr Command
    chanBitRateImm      {   100, "chan_bit_rate_imm();",   {{real, kLowestBitRate, kHighestBitRate, 1.3e9}}},
    clocRefSour         {   110, "cloc_ref_sour();",       {{integer}}},
    clocOutSour         {   120, "cloc_out_sour(); ",      {{integer, 0, 1, 0, "cloc_out_sour() "}}},
    vcoFreq             {  1000, "vco_freq();",            {{real, 1.3e9, 3.2e9, 1.3e9}}, 1001},
    vcoFreqDiv          {  1002, "vco_freq_div();",        {{integer, 1, 2032, 1}}, 1003},
    loadFreq            {  1012, "load_freq();"},

// Single patterns
    selPatt             {  1020, "sel_patt();",            {{integer}}},
    repPatt             {  1030, "rep_patt();",            {{integer, 1, 128, 1, "rep_patt();  period_bits"}}},
    chirPatt            {  1032, "chir_patt();",           {{integer, 1, 32, 1, "chir_patt();  start_t"},
                                                            {integer, 1, 32, 2, "chir_patt();  stop_t"}}},
    pranPatt            {  1034, "pran_patt();",           {{integer, 3, 1023, 137, "pran_patt();  rand_coef"},
                                                            {integer, 1, 1023, 1, "pran_patt();  rand_init"}}},
    blockPatt           {  1036, "block_patt(); ",         {{integer, 1, kMostPatternBits, 4, "block_patt();  bit_len"}}},
    freeBlockPatt       {  1038, "block_patt(); ",         {{integer}}},
    prePatt             {  1040, "pre_patt();",            {{integer, 1, 128, 1, "pre_patt();  period_bits"},
                                                            {integer, 0, 256, 0, "pre_patt();  word_len"}}},
    preDataPol          {  1042, "pre_data_pol();",        {{integer, 0, 1, 0, "pre_data_pol();  pos_neg"}}},
    postDataPol         {  1044, "post_data_pol();",       {{integer, 0, 1}}},

// Gate and data
    trigSour            {  1060, "trig_sour();",           {{integer, 0, 10, 0, "trig_sour();  sour"}}},
    gateDel             {  1080, "gate_del();",            {{nanoseconds, 0, kMostDelay}}},
    gateAper            {  1082, "gate_aper();",           {{nanoseconds, kLeastAperture, kMostDelay, kLeastAperture}}},
    gateDest            {  1084, "gate_dest();",           {{integer, 0, 2, 1, "gate_dest();  destination"}}},
    dataDel             {  1086, "data_del();",            {{nanoseconds, 0, kMostDelay}}},
    dataAper            {  1088, "data_aper();",           {{nanoseconds, kLeastAperture, kMostDelay, kLeastAperture}}},
    dataDelOffset       {  1090, "data_del_offset(); ",    {{nanoseconds, -kMostOffset, kMostOffset}}, 1091},
    dataAperOffset      {  1092, "data_aper_offset(); ",   {{nanoseconds, -kMostOffset, kMostOffset}}, 1093},
    gateContMode        {  1095, "gate_cont_mode(); ",     {{integer, 0, 1, 0, "cont_mode(%d) is illegal in gate_cont_mode()"}}},
    segLoopMode         {   550, "seg_loop_mode(); ",      {{integer}}, 551},
    writeDataPolMode    {   560, "write_data_pol_mode(); ",{{integer, 0, 1}}, 561},

// Output. The starts are reported with the text of the member that asks for them.
    prepareImm          {  1074, ""},
    startImm            {  1070, "",                       {{integer}}}, // triggers, -1 for endless
    selectSeq           {   901, "",                       {{integer}}},
    startSeq            {   900, "",                       {{integer}}},
    trigImm             {  1071, "trig_imm();"},
    initFrun            {  1072, "init_frun(); "},
    aborFrun            {  1073, "abort_frun();"},

// Data segments. The first six define one and give its number.
    segErase       {{ 601, 1 }, "seg_erase(); ",           {{integer, 0, 1, 0, "pol(%d) is illegal in vmxt7163_segErase()"}}, 602},
    segRep         {{ 601, 2 }, "seg_rep(); ",             {{integer, 1, 128}}, 602},
    segChir        {{ 601, 3 }, "seg_chir(); ",            {{integer, 1, 32}, {integer, 1, 32}}, 602},
    segPran        {{ 601, 4 }, "seg_pran(); ",            {{integer, 3, 1023, 0, "seg_pran();  rand_coef"},
                                                            {integer, 1, 1023, 0, "seg_pran();  rand_init"},
                                                            {integer, 0, 2, 0, "seg_pran();  modulation"}}, 602},
    segHarmElim    {{ 601, 5 }, "seg_harm_elim(); "},
    segBloc        {{ 601, 6 }, "seg_bloc(); ",            {{integer, 1, kMostPatternBits}}, 602},
    segCle              {   603, "seg_clear(); ",          {{integer}}},
    segDataSel          {   604, "seg_data_sel(); ",       {{integer}}, 605},
    segType_Q           {   606, "seg_type_Q(); ",         {{integer}}},
    segChanBitData_Q    {   607, "seg_chan_bit_data_Q(); ",{{integer}}},

// Diagnoses
    diagDcBus      {{  20, 1 }, "diag_dc_bus(); "},
    diagFpgaConf   {{  20, 2 }, "diag_fpga_conf() failed; "},
    diagWritGate   {{  20, 3 }, "diag_writ_gate(); "},
    diagChanClock  {{  20, 4 }, "diag_chan_cloc(); "},
    diagPattMem    {{  20, 5 }, "diag_patt_mem(); "},

// Skew calibration
    calSkewExec         {  1130, "cal_skew_exec();",       {{real, kLowestBitRate, kHighestBitRate}, {integer}}},
    calSkewStat         {  1131, "cal_skew_stat(); ",      {{integer}}, 1132},
    calSkewSour         {  1133, "cal_skew_sour(); ",      {{integer, 0, 2, 0, "cal_skew_sour() "}}, 1134},
    calSkewThr          {  1135, "cal_skew_thr(); ",       {{real}}, 1136},
    calSkewDel          {  1137, "cal_skew_del(); ",       {{integer}}, 1138},
    calSkewDelVal       {  1139, "cal_skew_del_val();",    {{integer, 0, 2047}}, 1140},
    calSkewDelSweRangAuto {  1141, "cal_skew_rang_auto(); ", {{integer}}, 1142},
    calSkewDelSweRang   {  1143, "cal_skew_rang(); ",      {{real}, {real}}, 1144},
    calSkewInt          {  1145, "cal_skew_interval();",   {{integer, 1}}, 1146},
    calSkewRes_Q        {  1147, "cal_skew_res_Q(); "},
    calSkewList_Q       {  1148, "cal_skew_list_Q(); "},

// Calibration data in the module's flash
    loadCalData             {  1120, "load_caldata_from_flash(); "},
    writeCalData            {  1121, "save_caldata_to_flash(); "},
    calDataProgDelCsum      {  1122, "caldata_progdel_csum(); ", {{integer}}},
    calDataProgDel          {  1123, "caldata_progdel(); ",      {{integer, 1, 1024, 0, "caldata_progdel();"}}},
    calDataProgDel_Q        {  1124, "caldata_progdel_Q(); "},

// Monitors, ports and memory
    dcBus_Q             {  1100, "dc_bus_Q();",            {{integer}}},
    selDcBus            {  1101, "sel_dc_bus();",          {{integer}}},
    dcBusAd_Q           {  1103, "dc_bus_ad_Q();"},
    temp_Q              {  1170, "temp_Q(); ",             {{integer, 0, 1, 0, "temp_Q();"}}},
    skewMonAd_Q         {  1171, "skew_mon_ad_Q();",       {{integer, 8, 12}}},
    tickCount_Q         {  1150, "tick_count_Q(); "},
    outpPortAux         {  1160, "output_aux_port(); ",    {{integer}}, 1161},
    parenWrite          {  1010, "paren_write();",         {{integer, 0, 63, 0, "paren_write();  address"}, {integer}}},
    parenRead           {  1011, "paren_read();",          {{integer, 0, 63, 0, "paren_read();  address"}}},
    patMem              {  1050, "pat_mem();",             {{integer, 1, 4096}, {integer, 0, 0x1FFFF}}}, // count, address
    patMem_Q            {  1051, "pat_mem_Q();",           {{integer, 1, 4096}, {integer, 0, 0x1FFFF}}},

// Follows each restart of the module's processor.
    makeExistPattern    {    10, "make_exist_pattern();"};

// clang-format on

inline constexpr StoreCommands kStore{.dialect = StoreCommands::createsSized,
                                      .createSequence = 500,
                                      .loadSequence = 501,
                                      .deleteSequence = 504,
                                      .createSegment = 511,
                                      .loadSegment = 512,
                                      .deleteSegment = 514};

} // namespace modules::k7163
