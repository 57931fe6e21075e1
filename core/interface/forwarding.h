// For classes that implement ITkr7300Core from its list: the parameters of an operation under names that a macro can
// pass on. Given the parameters as the list has them, `double radius, double skew`,
//
//     K7300_PARAMETERS   is  double p1, double p2
//     K7300_ARGUMENTS        p1, p2
//     K7300_FRONT            p1
//     K7300_LAST             p2
#pragma once

#include <cstddef>

namespace core {

template <std::size_t N, typename Function>
struct ParameterOf;
template <std::size_t N, typename First, typename... Rest>
struct ParameterOf<N, void(First, Rest...)> : ParameterOf<N - 1, void(Rest...)> {};
template <typename First, typename... Rest>
struct ParameterOf<1, void(First, Rest...)> {
    using Type = First;
};

} // namespace core

#define K7300_PARAMETERS(...) K7300_UP_TO(K7300_COUNT(__VA_ARGS__), K7300_TYPED, void(__VA_ARGS__))
#define K7300_ARGUMENTS(...) K7300_UP_TO(K7300_COUNT(__VA_ARGS__), K7300_NAMED, )
#define K7300_FRONT(first, ...) K7300_ARGUMENTS(__VA_ARGS__)
#define K7300_LAST(...) K7300_GLUE(p, K7300_COUNT(__VA_ARGS__))

#define K7300_TYPED(n, Function) typename ::core::ParameterOf<n, Function>::Type p##n
#define K7300_NAMED(n, Function) p##n
#define K7300_GLUE(a, b) K7300_GLUE_NOW(a, b)
#define K7300_GLUE_NOW(a, b) a##b
#define K7300_COUNT(...)                                                                                               \
    K7300_17TH(__VA_ARGS__ __VA_OPT__(, ) 16, 15, 14, 13, 12, 11, 10, 9, 8, 7, 6, 5, 4, 3, 2, 1, 0, )
#define K7300_17TH(a, b, c, d, e, f, g, h, i, j, k, l, m, n, o, p, q, ...) q

#define K7300_UP_TO(n, EACH, Function) K7300_GLUE(K7300_UP_TO_, n)(EACH, Function)
#define K7300_UP_TO_0(EACH, Function)
#define K7300_UP_TO_1(EACH, Function) EACH(1, Function)
#define K7300_UP_TO_2(EACH, Function) K7300_UP_TO_1(EACH, Function), EACH(2, Function)
#define K7300_UP_TO_3(EACH, Function) K7300_UP_TO_2(EACH, Function), EACH(3, Function)
#define K7300_UP_TO_4(EACH, Function) K7300_UP_TO_3(EACH, Function), EACH(4, Function)
#define K7300_UP_TO_5(EACH, Function) K7300_UP_TO_4(EACH, Function), EACH(5, Function)
#define K7300_UP_TO_6(EACH, Function) K7300_UP_TO_5(EACH, Function), EACH(6, Function)
#define K7300_UP_TO_7(EACH, Function) K7300_UP_TO_6(EACH, Function), EACH(7, Function)
#define K7300_UP_TO_8(EACH, Function) K7300_UP_TO_7(EACH, Function), EACH(8, Function)
#define K7300_UP_TO_9(EACH, Function) K7300_UP_TO_8(EACH, Function), EACH(9, Function)
#define K7300_UP_TO_10(EACH, Function) K7300_UP_TO_9(EACH, Function), EACH(10, Function)
#define K7300_UP_TO_11(EACH, Function) K7300_UP_TO_10(EACH, Function), EACH(11, Function)
#define K7300_UP_TO_12(EACH, Function) K7300_UP_TO_11(EACH, Function), EACH(12, Function)
#define K7300_UP_TO_13(EACH, Function) K7300_UP_TO_12(EACH, Function), EACH(13, Function)
#define K7300_UP_TO_14(EACH, Function) K7300_UP_TO_13(EACH, Function), EACH(14, Function)
#define K7300_UP_TO_15(EACH, Function) K7300_UP_TO_14(EACH, Function), EACH(15, Function)
#define K7300_UP_TO_16(EACH, Function) K7300_UP_TO_15(EACH, Function), EACH(16, Function)
