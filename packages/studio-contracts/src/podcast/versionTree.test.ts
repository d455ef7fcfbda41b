/*
 * Checks the version tree functions and the map and lines drawn from it, on small trees whose ids
 * can be worked out by hand. Two trees serve most tests: a chain of four pieces with one version,
 * and the same chain with a second version that shares all of it. Each change returns a new tree,
 * so tests chain results from one call into the next while the two starting trees stay as they
 * were. A copied piece takes its source's id plus a mark, which lets the expected paths show what
 * is shared and what was copied.
 */
import { expect, test } from 'vitest';

import { versionLine, versionMapRows } from './versionMap.ts';
import type { PieceChange, VersionPiece, VersionTree } from './versions.ts';
import {
  addVersion,
  applyPieceChange,
  filePiece,
  treeOfPieces,
  unfilePiece,
  versionDiff,
  versionPath,
  withoutVersion,
} from './versionTree.ts';

/**
 * The label also goes into the settings, so another label counts as another way of making the
 * piece.
 */
const made = (piece: VersionPiece, label: string = piece) => ({ piece, settings: { label }, label, summary: label });
const main = treeOfPieces([made('cap'), made('fill'), made('cut'), made('grade')]);
/**
 * Both versions end at n4 here, and v2 is the active one.
 */
const two = addVersion(main, 'v1').tree;
const ids = (tree: VersionTree, version: string) => versionPath(tree, version).map(({ id }) => id);
const change = (nodeId: string, scope: PieceChange['scope'], label = 'other') => ({
  ...{ nodeId, scope, label },
  settings: { label },
});

// `carried` leaves out the copy of the changed piece itself. Where a case names no v2, its path is
// expected to be empty, which is what `versionPath` gives for an unknown version.
test.each<{ why: string; tree: VersionTree; asked: PieceChange; v1: string[]; v2?: string[]; carried: string[] }>([
  {
    why: 'a piece that nobody shares changes in place',
    tree: main,
    asked: change('n2', 'only'),
    v1: ['n1', 'n2', 'n3', 'n4'],
    carried: [],
  },
  {
    why: 'a shared last piece is copied alone',
    tree: two,
    asked: change('n4', 'only'),
    v1: ['n1', 'n2', 'n3', "n4'"],
    v2: ['n1', 'n2', 'n3', 'n4'],
    carried: [],
  },
  {
    why: 'what comes after a shared piece is carried',
    tree: two,
    asked: change('n1', 'only'),
    v1: ["n1'", "n2'", "n3'", "n4'"],
    v2: ['n1', 'n2', 'n3', 'n4'],
    carried: ["n2'", "n3'", "n4'"],
  },
  {
    why: 'a new version leaves the old one alone',
    tree: main,
    asked: change('n3', 'new'),
    v1: ['n1', 'n2', 'n3', 'n4'],
    v2: ['n1', 'n2', "n3'", "n4'"],
    carried: ["n4'"],
  },
  {
    why: 'all versions through a piece change at once',
    tree: two,
    asked: change('n2', 'all'),
    v1: ['n1', 'n2', 'n3', 'n4'],
    v2: ['n1', 'n2', 'n3', 'n4'],
    carried: [],
  },
])('$why', ({ tree, asked, v1, v2 = [], carried }) => {
  // The cases share their trees, so a change made in place would leak into later ones.
  const before = structuredClone(tree);
  const changed = applyPieceChange(tree, 'v1', asked);
  expect({ v1: ids(changed.tree, 'v1'), v2: ids(changed.tree, 'v2'), carried: changed.carried }).toEqual({
    v1,
    v2,
    carried,
  });
  expect(versionPath(changed.tree, asked.scope === 'new' ? 'v2' : 'v1').map(({ label }) => label)).toContain('other');
  expect(tree).toEqual(before);
});

test.each([
  { asked: change('n1', 'some' as 'all'), says: 'unknown scope some' },
  { asked: change('n9', 'all'), says: 'no piece n9' },
  { asked: change("n4'", 'all'), says: "v2 does not pass through n4'" },
])('refused: $says', ({ asked, says }) => {
  // Now n4' belongs to v1 alone: it exists, yet v2 still ends at n4, which reaches the last of the
  // three refusals.
  const { tree } = applyPieceChange(two, 'v1', change('n4', 'only'));
  expect(() => applyPieceChange(tree, 'v2', asked)).toThrow(says);
});

test('copies of copies get a second mark, and removing a version takes only what it alone had', () => {
  const forked = applyPieceChange(two, 'v2', change('n3', 'only')).tree;
  const third = addVersion(forked, 'v2').tree;
  const twice = applyPieceChange(third, 'v3', change("n3'", 'only')).tree;
  // n3' is shared by v2 and v3, so v3 gets copies of the copies, each with one more mark.
  expect(ids(twice, 'v3')).toEqual(['n1', 'n2', "n3''", "n4''"]);
  const left = withoutVersion(twice, 'v3');
  expect(left.nodes.map(({ id }) => id)).toEqual(['n1', 'n2', 'n3', 'n4', "n3'", "n4'"]);
  expect(left.active).toBe('v1');
  // Main is kept even when its removal is asked for, so v1 and v2 both remain.
  expect(withoutVersion(left, 'v1').versions).toHaveLength(2);
});

test('a piece that is made again in another way stands where it was', () => {
  const again = filePiece(two, 'v2', made('fill', 'slow'));
  expect(again).toMatchObject({ nodeId: "n2'", carried: ["n3'", "n4'"] });
  // Equal settings return the very same tree object, not an equal one.
  expect(filePiece(again.tree, 'v2', made('fill', 'slow')).tree).toBe(again.tree);
  const next = filePiece(again.tree, 'v1', made('notes'));
  expect(ids(next.tree, 'v1')).toEqual(['n1', 'n2', 'n3', 'n4', next.nodeId]);
  expect(versionPath(unfilePiece(next.tree, 'v1', 'n2'), 'v1').map(({ piece }) => piece)).toEqual([
    'cap',
    'cut',
    'grade',
    'notes',
  ]);
  // v2 runs through n2' since the refiling, so n2 is v1's alone and n3 is simply hung on n1,
  // without copies.
  expect(ids(unfilePiece(next.tree, 'v1', 'n2'), 'v2')).toEqual(ids(next.tree, 'v2'));
  expect(ids(unfilePiece(main, 'v1', 'n2'), 'v1')).toEqual(['n1', 'n3', 'n4']);
});

test('the map has a lane for each version, and shared pieces on the lowest', () => {
  const forked = applyPieceChange(two, 'v2', change('n3', 'only')).tree;
  const { rows, hidden } = versionMapRows(forked);
  expect(hidden).toBe(0);
  expect(rows.map(({ node, lane, elbowFrom, endPills }) => [node.id, lane, elbowFrom, endPills[0]?.versionId])).toEqual(
    [
      ['n1', 0, null, undefined],
      ['n2', 0, null, undefined],
      ['n3', 0, null, undefined],
      ['n4', 0, null, 'v1'],
      ["n3'", 1, 'n2', undefined],
      ["n4'", 1, null, 'v2'],
    ],
  );
  // Both versions end at n4; the active one gives the pill its name and the other is counted in
  // `more`.
  expect(versionMapRows(two).rows.at(-1)?.endPills).toEqual([{ versionId: 'v2', more: 1, active: true }]);
  let many = forked;
  for (let count = 0; count < 6; count += 1) many = addVersion(many, 'v1').tree;
  // Eight versions for six lanes: those that end at the same piece still take a lane each.
  expect(versionMapRows(many).hidden).toBe(2);
});

test('versions are told apart by the pieces that differ', () => {
  const forked = applyPieceChange(two, 'v2', change('n3', 'only')).tree;
  expect(versionDiff(forked, 'v1', 'v1')).toEqual({ split: 'n4', pieces: [] });
  // n4 and n4' have different ids but the same label, so only the cut counts as differing.
  expect(versionDiff(forked, 'v1', 'v2')).toEqual({ split: 'n2', pieces: ['cut'] });
  const line = (version: string, tree = forked) => versionLine({ tree }, version, (piece) => piece.toUpperCase());
  expect(line('v2')).toBe('GRADE: grade · viewing');
  expect(line('v1')).toBe('GRADE: grade · 1 difference');
  expect(line('v1', two)).toBe('GRADE: grade · same so far');
  expect(line('v1', treeOfPieces([]))).toBe('Nothing yet · viewing');
  // A given line replaces the computed one, though only for a version that is not active.
  expect(versionLine({ tree: forked, lines: { v1: 'Two to make' } }, 'v1', String)).toBe('Two to make');
});
