/*
 * Checks that steps run in order on a growing request, and that a changed sign-in rejects the
 * whole preparation.
 */
import { expect, test } from 'vitest';
import { type RequestStep, prepareRequest } from './prepareRequest.ts';

const asked = { projectPath: '/film', engine: 'claude', instruction: 'Make it ours' };
const withKit: RequestStep = async () => ({ brandKit: 'ferry' });

test('each step builds on the one before', async () => {
  const note: RequestStep = async ({ brandKit, instruction }) => ({ instruction: `${instruction} (${brandKit})` });
  expect(await prepareRequest(asked, [withKit, note], () => 'ada')).toMatchObject({
    instruction: 'Make it ours (ferry)',
  });
});

test('a request does not outlive the sign-in that it was prepared for', async () => {
  // Each look at the sign-in takes one name: "ada" before the first step, "ben" after it, so the
  // comparison fails.
  const people = ['ada', 'ben'];
  await expect(prepareRequest(asked, [withKit], () => people.shift())).rejects.toThrow('The account changed');
});
