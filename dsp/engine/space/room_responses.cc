#include "dsp/engine/space/room_responses.h"

#include <cmath>
#include <cstdint>
#include <numbers>
#include <span>

namespace dsp {
namespace {

constexpr double kPi = std::numbers::pi;

struct Arrival {
  double milliseconds;
  double level;
  double cut_off;  // Hz: what travelled farther, or round the head, is duller
};

// The direct sound reaches the far ear a quarter of a millisecond later. The
// others come from the walls, the ceiling and the back.
constexpr Arrival kNearEar[] = {{0.50, 1.00, 18000}, {4.10, 0.22, 9000}, {7.30, 0.12, 6000},
                                {11.9, 0.15, 6500},  {17.2, 0.10, 5000}, {23.8, 0.08, 4000}};
constexpr Arrival kFarEar[] = {{0.75, 0.55, 2500}, {4.60, 0.13, 4000}, {6.90, 0.20, 7000},
                               {12.6, 0.11, 5000}, {16.5, 0.13, 5500}, {24.4, 0.07, 3500}};

struct Acoustics {
  double reflections;  // times the levels above
  double tail;         // level where it begins
  double decay;        // seconds for 60 dB
};

Acoustics AcousticsOf(Room room) {
  return room == Room::kStudio ? Acoustics{0.6, 0.010, 0.12} : Acoustics{1.0, 0.022, 0.30};
}

void AddArrival(const Arrival& arrival, double level, int rate, std::span<double> response) {
  const double keep = std::exp(-2 * kPi * arrival.cut_off / rate);
  double value = level * (1 - keep);
  for (size_t i = std::lround(arrival.milliseconds * rate / 1000); i < response.size(); ++i) {
    response[i] += value;
    value *= keep;
  }
}

// Noise that grows duller as it decays, and ends with the response.
void AddTail(const Acoustics& acoustics, uint32_t seed, int rate, std::span<double> response) {
  constexpr double kBegin = 0.005;  // seconds
  double smoothed = 0;
  for (size_t i = std::lround(kBegin * rate); i < response.size(); ++i) {
    seed = seed * 1664525 + 1013904223;
    const double noise = seed / 2147483648.0 - 1;
    const double age = static_cast<double>(i) / response.size();
    smoothed += (noise - smoothed) * (0.6 - 0.4 * age);
    const double fade_out = std::cos(age * kPi / 2);
    response[i] +=
        acoustics.tail * fade_out * smoothed * std::pow(0.001, i / (rate * acoustics.decay));
  }
}

std::vector<double> MakeResponse(std::span<const Arrival> arrivals, const Acoustics& acoustics,
                                 uint32_t seed, int rate) {
  std::vector<double> response(kRoomResponseLength);
  AddArrival(arrivals[0], arrivals[0].level, rate, response);
  for (const Arrival& reflection : arrivals.subspan(1)) {
    AddArrival(reflection, reflection.level * acoustics.reflections, rate, response);
  }
  AddTail(acoustics, seed, rate, response);
  return response;
}

}  // namespace

RoomResponses MakeRoomResponses(Room room, int rate) {
  const Acoustics acoustics = AcousticsOf(room);
  const std::vector<double> near_ear = MakeResponse(kNearEar, acoustics, 1, rate);
  const std::vector<double> far_ear = MakeResponse(kFarEar, acoustics, 2, rate);

  // An ear that hears both speakers gets the energy that its channel had, after
  // the output gain of 1.51.
  double energy = 0;
  for (double sample : near_ear) energy += sample * sample;
  for (double sample : far_ear) energy += sample * sample;
  const double scale = 1 / (1.51 * std::sqrt(energy));

  RoomResponses responses;
  for (double sample : near_ear) responses.near_ear.push_back(static_cast<float>(sample * scale));
  for (double sample : far_ear) responses.far_ear.push_back(static_cast<float>(sample * scale));
  return responses;
}

}  // namespace dsp
