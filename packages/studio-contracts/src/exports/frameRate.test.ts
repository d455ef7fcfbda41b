/*
 * Holds each rate against fpsOperand, rateLabel and cloudFps at once, since all three rest on the
 * same fraction. The rows cover rounding noise, broadcast rates in short and long form, other
 * decimals and NaN.
 */
import { expect, test } from 'vitest';
import { cloudFps, fpsOperand, rateLabel } from './frameRate.ts';

test.each([
  { rate: 30, operand: 30, label: '30', cloud: 30 },
  { rate: 30.0000004, operand: 30, label: '30', cloud: 30 },
  { rate: 29.97, operand: '30000/1001', label: '29.97', cloud: undefined },
  { rate: 29.97002997, operand: '30000/1001', label: '29.97', cloud: undefined },
  { rate: 23.976, operand: '24000/1001', label: '23.976', cloud: undefined },
  { rate: 15.984, operand: '16000/1001', label: '15.984', cloud: undefined },
  { rate: 30.5, operand: '61/2', label: '30.5', cloud: undefined },
  { rate: 12.12345678, operand: '12123457/1000000', label: '12.123', cloud: undefined },
  { rate: NaN, operand: NaN, label: 'NaN', cloud: undefined },
  { rate: 48, operand: 48, label: '48', cloud: undefined },
])('$rate frames a second', ({ rate, operand, label, cloud }) => {
  // toEqual takes NaN as equal to NaN, which the NaN row needs.
  expect([fpsOperand(rate), rateLabel(rate), cloudFps(rate)]).toEqual([operand, label, cloud]);
});
