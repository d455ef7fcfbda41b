/*
 * Checks which variables a script is found to read, how wiggle eases are parsed, and the shape of
 * a spring's path.
 */
import { expect, test } from 'vitest';
import { parseWiggleEase, springEasePath } from '../gsap/eases.ts';
import { scanVariableUsage } from './variableUsage.ts';

// A repeated read is listed once. Handing `v` on makes the scan incomplete, yet `a` is still
// reported.
test.each([
  ['const v = getVariables(); use(v.title, v["size"]); v.title', ['title', 'size'], false],
  ['const { a, b: c } = window.getVariables(); getVariables().d', ['a', 'b', 'd'], false],
  ['const v = getVariables(); send(v); v.a', ['a'], true],
  ['const v = 1; v.a', [], false],
  ['let x = ;', [], true],
])('variables that %s reads', (script, usedIds, scanIncomplete) => {
  expect(scanVariableUsage(script)).toEqual({ usedIds, scanIncomplete });
});

// An amplitude of 0 has to survive as a value, while a count of 0, an amplitude of 1.2 and a type
// in the wrong case give null.
test.each([
  ['wiggle(6, easeOut)', { wiggles: 6, type: 'easeOut' }],
  ['wiggle(1,uniform,0)', { wiggles: 1, type: 'uniform', amplitude: 0 }],
  ['wiggle(0, easeOut)', null],
  ['wiggle(2, EaseOut)', null],
  ['wiggle(2, easeOut, 1.2)', null],
  ['power1.in', null],
])('%s', (ease, read) => {
  expect(parseWiggleEase(ease)).toEqual(read);
});

test.each([10, 20, 40])('a spring with damping %d ends where it should', (damping) => {
  const path = springEasePath(1, 100, damping, 4);
  expect(path).toMatch(/^M0,0 L0\.2500,[\d.]+ .* 1,1$/);
  expect(path).not.toContain('NaN');
});
