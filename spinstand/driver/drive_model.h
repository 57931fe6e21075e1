// The drive that the spinstand imitates: a head on a rotary actuator, whose skew angle follows from the radius, and
// a data area of numbered tracks on the disk. Pure arithmetic; the session asks it where to move the head.
//
// Lengths are metres. The functions of the driver's interface take and give degrees, everything else radians. Tracks
// count from the outer edge of the data area inward.
#pragma once

#include <cstdint>

namespace spinstand::driver {

inline constexpr double kRadiansPerDegree = 0.017453292519943295;
inline constexpr double kDegreesPerRadian = 57.29577951308232;

class DriveModel {
public:
    /// Until the controller has told them no position is in reach.
    struct DiskLimits {
        double diskDiameter = 0;
        double innerLimit = 0;
        double outerLimit = 0;
        double skewMin = 0;
        double skewMax = -1;
    };

    /// What a reset puts in place before it asks the controller for the disk.
    void setDefaults();
    void setDiskLimits(const DiskLimits& limits);
    const DiskLimits& limits() const { return limits_; }
    void setSpareRadius(double radius);

    // The interface's own functions. A change that does not hold throws kInvalidParameter, and what was there before is
    // in force again.
    void driveParamPivot(double pivotToCenter, double pivotToGap);
    void driveParamPivot_Q(double* pivotToCenter, double* pivotToGap) const;
    void driveParamAngle(double radius1, double radius2, double skew1, double skew2);
    void driveParamAngle_Q(double* radius1, double* radius2, double* skew1, double* skew2) const;
    void seekingParam(double innerRadius, double spareRadius, std::int32_t trackCount, double trackPitch,
                      std::int32_t spareCount);
    void seekingParam_Q(double* innerRadius, double* outerRadius, double* innerSkew, double* outerSkew,
                        double* spareRadius, std::int32_t* trackCount, double* trackPitch, std::int32_t* spareCount);
    void confStat_Q(std::int16_t* complete) const { *complete = geometrySet_ && dataAreaSet_; }
    void track2RadiusSkew(std::int32_t track, double* radius, double* skew) const;
    void hgaDimension(double dimension1, double dimension2, double dimension3, double dimension4, double dimension5);
    void hgaDimension_Q(double* dimension1, double* dimension2, double* dimension3, double* dimension4,
                        double* dimension5) const;
    /// The references and the gap offset stay in the model, the pivot geometry does not change. When the values fail,
    /// the distance is that of the references before.
    void getPivotToCenter(double radius1, double skew1, double radius2, double skew2, double gapOffset,
                          double* distance);
    void getPivotToGap(double radius1, double skew1, double radius2, double skew2, double gapOffset, double* distance);

    double skewAtRadius(double radius) const;
    double radiusAtSkew(double skew) const;
    /// The last track lies exactly on the inner radius, which may be the edge of the hub.
    double radiusOfTrack(std::int32_t track) const {
        return track == area_.trackCount ? area_.innerRadius : area_.outerRadius() - track * area_.trackPitch;
    }
    std::int32_t trackOfRadius(double radius) const;
    std::int32_t trackCount() const { return area_.trackCount; }

    /// Where the head gap sits beside the end of the cassette, which is where a plug-in measures from.
    double gapOffsetX() const { return -hga_.hgaDim2; }
    double gapOffsetY() const { return hga_.hgaDim1 + hga_.hgaDim4; }

private:
    struct Pivot {
        double pivotToCenter = 0.1;
        double pivotToGap = 0.1;
    };

    /// Two radii with the skew of the head there; they determine the pivot geometry.
    struct References {
        double refRadius1 = 0.021;
        double refSkew1 = 0;
        double refRadius2 = 0.023;
        double refSkew2 = 0;
    };

    struct DataArea {
        double innerRadius = 0.021;
        double spareRadius = 0.039; // kept for the caller, like spareCount
        std::int32_t trackCount = 1'000'000;
        double trackPitch = (0.023 - 0.021) / 1'000'000;
        std::int32_t spareCount = 0;

        double outerRadius() const { return innerRadius + trackCount * trackPitch; }
    };

    /// How the head sits in its cassette. The geometry uses hgaDim2, the lateral offset of the gap.
    struct HgaDimension {
        double hgaDim1 = 0.1;
        double hgaDim2 = 0.001;
        double hgaDim3 = 0.1;
        double hgaDim4 = 0.1;
        double hgaDim5 = 0.01;
    };

    void applyPivotGeometry();
    void applyReferenceGeometry();
    void applyDataArea();
    void updateDataArea();
    double gapAngleFromPivot() const;
    double gapAngleFromReferences() const;
    double pivotToGapFromReferences() const;
    double pivotToCenterFromReferences() const;
    void distanceFromReferences(double (DriveModel::*formula)() const, const References& references, double gapOffset,
                                double* distance);

    Pivot pivot_;
    References references_;
    HgaDimension hga_;
    DataArea area_;
    DiskLimits limits_;
    double gapAngle_ = -1; // of the gap off the line of the arm; negative until the geometry is known
    bool geometrySet_ = false;
    bool dataAreaSet_ = false;
};

} // namespace spinstand::driver
