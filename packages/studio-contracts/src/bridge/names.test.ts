/*
 * Checks the page names of both tables together, since a clash would make one method hide another.
 */
import { expect, test } from 'vitest';
import { listBridgeMethods } from './desktop.ts';
import { bridgeTable, surfaceTable } from './table.ts';

const methods = [...listBridgeMethods(bridgeTable), ...listBridgeMethods(surfaceTable)];

test('no two channels, and no two names of an area, are the same', () => {
  // `indexOf` finds the first place, so later repeats remain: a, b, a gives [a], and a failure
  // names the culprits.
  const repeated = (all: string[]) => all.filter((one, place) => all.indexOf(one) !== place);
  expect(repeated(methods.map(({ channel }) => channel))).toEqual([]);
  expect(repeated(methods.map(({ area, name }) => `${area}.${name}`))).toEqual([]);
});

test.each([
  ['agent:add-custom', 'agent.addCustom'],
  ['agent:setup-slow', 'agent.onSetupSlow'],
  ['agent:jobEvent', 'agent.onJobEvent'],
  ['watcher:changed', 'watcher.onChange'],
  ['podcast:gradeProgress', 'podcast.onGrade'],
  ['presence:enabled-changed', 'presence.onEnabledChanged'],
])('a page calls "%s" as %s', (channel, called) => {
  // An unknown channel gives "undefined.undefined", which fails the comparison instead of throwing
  // here.
  const method = methods.find((one) => one.channel === channel);
  expect(`${method?.area}.${method?.name}`).toBe(called);
});
