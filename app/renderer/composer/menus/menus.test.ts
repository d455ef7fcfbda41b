/*
 * Checks the parts behind the composer's "@", "#" and "/" menus, each as a plain function without
 * drawing anything. The cases follow a menu's path: typedQuery finds the sign before the caret,
 * mentionModel and slashRows turn the query into rows, and mentionKeys answers a key with a move,
 * a pick or another scope. Rows are compared by name and in order, so a change of ranking shows up
 * here.
 */
import { expect, test } from 'vitest';
import { mentionModel, type MentionSources, type Scope } from '../mentions/mentionModel.ts';
import type { MentionRow } from '../mentions/mentionRows.ts';
import { mentionKeys } from './menuKeys.ts';
import { slashRows } from './slashRows.ts';
import { typedQuery } from './typedQuery.ts';

test.each([
  ['put @first boat', '@first boat'],
  ['write to mara@holm.example', undefined],
  ['@ noon', undefined],
  ['@a b c d e', undefined],
  ['make it #aa3300', undefined],
  ['@boat #len', '#len'],
  ['see /usr/bin', undefined],
  ['and/or', undefined],
  [`${'x'.repeat(200)} /ex`, '/ex'],
])('before the caret: %s', (text, asked) => {
  const typed = typedQuery({ text, from: text.length, to: text.length });
  expect(typed && text.slice(typed.from, typed.to)).toBe(asked);
  // A selection has no caret to ask from, so the same text gives nothing.
  expect(typedQuery({ text, from: 0, to: text.length })).toBeUndefined();
});

// With 5 rows, up from 0 wraps to 4, while a step of 3 columns from 3 would be 6 and stops at 4.
// An index of 9 left from a longer list picks row 4.
test.each([
  { key: 'ArrowUp', index: 0, answer: { index: 4 } },
  { key: 'ArrowDown', index: 3, columns: 3, answer: { index: 4 } },
  { key: 'ArrowLeft', index: 3, answer: undefined },
  { key: 'ArrowRight', index: 0, strip: 3, answer: { index: 1 } },
  { key: 'ArrowDown', index: 1, strip: 3, answer: { index: 3 } },
  { key: 'Enter', index: 9, answer: { pick: 4 } },
  { key: 'Enter', shiftKey: true, index: 0, answer: undefined },
  { key: 'Tab', index: 0, answer: { scope: 'c' } },
  { key: 'Tab', shiftKey: true, index: 0, answer: { scope: 'd' } },
])('$key from row $index', ({ answer, key, shiftKey = false, ...state }) => {
  const event = { key, shiftKey, altKey: false, ctrlKey: false, metaKey: false };
  // "b" is not live, so Tab goes from "a" to "c"; backwards it wraps to "d".
  const scopes = { scope: 'a', scopes: ['a', 'b', 'c', 'd'], isLive: (scope: string) => scope !== 'b' };
  expect(mentionKeys(event, { count: 5, ...scopes, ...state })).toEqual(answer);
});

const project = (name: string): MentionRow => ({
  kind: 'project',
  name,
  trailing: '',
  reference: { t: 'project', path: name, name },
});
const projects = ['Night boat', 'Boat', 'C', 'D', 'E', 'F'].map(project);
const sources: MentionSources = { recent: [project('C')], projects, files: { failed: 'No.' }, tools: [] };

// C is recent and is listed once, ahead of the others. Files that failed leave only the foot,
// "mac".
test.each<{ scope: Scope; query: string; rows: string; home?: boolean }>([
  { scope: 'all', query: '', rows: 'C, Night boat, Boat, D, E, See all projects, mac' },
  { scope: 'projects', query: 'boat', rows: 'Boat, Night boat, mac' },
  { scope: 'projects', query: '', home: true, rows: 'See all projects, Night boat, Boat, C, D, E, F, mac' },
  { scope: 'files', query: '', rows: 'mac' },
  { scope: 'tools', query: '', rows: '' },
])('“@$query” in $scope', ({ rows, home = false, ...asked }) => {
  const model = mentionModel(sources, { ...asked, home, foot: asked.scope === 'tools' ? null : project('mac') });
  expect(model.items.map(({ name }) => name).join(', ')).toBe(rows);
  // All four scopes stay, even those with nothing to list.
  expect(model.scopes).toEqual(['all', 'files', 'projects', 'tools']);
});

test('skills that are on come first, and one of the person’s with a name of the app’s is listed once', () => {
  const skill = (name: string, on: boolean) => ({ id: name, name, description: '', on });
  const lists = {
    formats: [skill('slideshow', false)],
    workflows: [skill('sale', false)],
    yours: [skill('sale', true), skill('kit:my-style', true), skill('other', true)],
  };
  const names = slashRows([], lists, 'sl').map((row) => 'skill' in row && row.skill.name);
  // "sale" is last although the person's own is on: that one is dropped for the app's, which is
  // off. "kit:my-style" matches only by scattered letters but is on, so it beats "slideshow".
  expect(names).toEqual(['kit:my-style', 'slideshow', 'sale']);
});
