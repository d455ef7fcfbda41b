import { Refusal } from '../refusal.ts';
import { versionColours, type PieceChange, type VersionNode, type VersionPiece, type VersionTree } from './versions.ts';

/**
 * How versions of an edit share their pieces and part. Main process and pages ask the same functions, so that a page
 * knows what a change will do before it is made. No function changes what it is given.
 */

/** `carried`: copies after the changed piece that are now this version's own, and must be made again in it. */
export interface ChangedTree {
  tree: VersionTree;
  carried: string[];
}

/** What a version consists of, its first piece first. */
export function versionPath(tree: VersionTree, versionId: string): VersionNode[] {
  const path: VersionNode[] = [];
  const named = (id: string | null) => tree.nodes.find((node) => node.id === id);
  const leaf = tree.versions.find(({ id }) => id === versionId)?.leaf ?? null;
  for (let node = named(leaf); node; node = named(node.parent)) path.unshift(node);
  return path;
}

export function versionsThrough(tree: VersionTree, nodeId: string): string[] {
  return tree.versions.map(({ id }) => id).filter((id) => versionPath(tree, id).some((node) => node.id === nodeId));
}

/** From this piece on the version goes its own way. */
export function forkVersionFrom(
  tree: VersionTree,
  versionId: string,
  { nodeId, settings, label }: Omit<PieceChange, 'scope'>,
): ChangedTree {
  const path = versionPath(tree, versionId);
  const at = path.findIndex(({ id }) => id === nodeId);
  if (at < 0) throw new Refusal(`${versionId} does not pass through ${nodeId}`);
  const [first, ...later] = path.slice(at);
  const { tree: forked, copies } = withCopies(tree, versionId, first!.parent, [
    { ...first!, settings, label, summary: label },
    ...later,
  ]);
  return { tree: forked, carried: copies.slice(1) };
}

/** `name`: of the new version, where the scope asks for one. */
export function applyPieceChange(
  tree: VersionTree,
  versionId: string,
  { nodeId, settings, label, scope }: PieceChange,
  name?: string,
): ChangedTree {
  if (!['all', 'only', 'new'].includes(scope)) throw new Refusal(`unknown scope ${scope}`);
  if (!tree.nodes.some(({ id }) => id === nodeId)) throw new Refusal(`no piece ${nodeId}`);
  const through = versionsThrough(tree, nodeId);
  if (!through.includes(versionId)) throw new Refusal(`${versionId} does not pass through ${nodeId}`);
  const change = { nodeId, settings, label };
  if (scope === 'new') {
    const added = addVersion(tree, versionId, name);
    return forkVersionFrom(added.tree, added.id, change);
  }
  if (scope === 'only' && through.length > 1) return forkVersionFrom(tree, versionId, change);
  const nodes = tree.nodes.map((node) => (node.id === nodeId ? { ...node, settings, label, summary: label } : node));
  return { tree: { ...tree, nodes }, carried: [] };
}

/** A version with all pieces of another one; it is the one that is looked at from now on. */
export function addVersion(tree: VersionTree, fromId: string, name?: string): { tree: VersionTree; id: string } {
  const from = tree.versions.find(({ id }) => id === fromId);
  if (!from) throw new Refusal(`no version ${fromId}`);
  const numbers = tree.versions.map(({ id }) => Number(/^v(\d+)$/.exec(id)?.[1] ?? 0));
  const number = Math.max(tree.versions.length, ...numbers) + 1;
  const id = `v${number}`;
  const free = versionColours.find((colour) => tree.versions.every(({ color }) => color !== colour));
  const version = {
    id,
    name: freeVersionName(tree, name?.trim() || `Version ${tree.versions.length + 1}`),
    color: free ?? versionColours[number % versionColours.length]!,
    leaf: from.leaf,
  };
  return { tree: { ...tree, versions: [...tree.versions, version], active: id }, id };
}

/** Two versions of one name could not be told apart. `except`: the version that gets the name. */
export function freeVersionName({ versions }: VersionTree, wanted: string, except?: string): string {
  const taken = (name: string) =>
    versions.some((version) => version.id !== except && version.name.toLowerCase() === name.toLowerCase());
  if (!taken(wanted)) return wanted;
  const [, base = wanted] = /^(.*\S) \d+$/.exec(wanted) ?? [];
  for (let number = 2; ; number += 1) if (!taken(`${base} ${number}`)) return `${base} ${number}`;
}

/** The first version stays, whatever is asked. */
export function withoutVersion(tree: VersionTree, versionId: string): VersionTree {
  const versions = tree.versions.filter(({ id }, index) => index === 0 || id !== versionId);
  return withoutLoose({ ...tree, versions, active: tree.active === versionId ? versions[0]!.id : tree.active });
}

/** What an edit without versions is: its pieces in the order in which they were made, all of them in Main. */
export function treeOfPieces(pieces: readonly Omit<VersionNode, 'id' | 'parent'>[]): VersionTree {
  const nodes = pieces.map(({ piece, settings, label, summary }, index) => ({
    id: `n${index + 1}`,
    parent: index ? `n${index}` : null,
    ...{ piece, settings, label, summary },
  }));
  const main = { id: 'v1', name: 'Main', color: versionColours[0], leaf: nodes.at(-1)?.id ?? null };
  return { nodes, versions: [main], active: main.id };
}

/** A piece was made in a version: for the first time, or in another way than before. */
export function filePiece(
  tree: VersionTree,
  versionId: string,
  made: Omit<VersionNode, 'id' | 'parent'>,
): ChangedTree & { nodeId: string } {
  const path = versionPath(tree, versionId);
  const before = path.findLast(({ piece }) => piece === made.piece);
  if (before && JSON.stringify(before.settings) === JSON.stringify(made.settings)) {
    return { tree, carried: [], nodeId: before.id };
  }
  if (before) {
    const { settings, label } = made;
    const at = path.indexOf(before);
    const changed = applyPieceChange(tree, versionId, { nodeId: before.id, settings, label, scope: 'only' });
    return { ...changed, nodeId: versionPath(changed.tree, versionId)[at]!.id };
  }
  const id = unusedId(`n${tree.nodes.length + 1}`, tree);
  const node = { ...made, id, parent: path.at(-1)?.id ?? null };
  const versions = tree.versions.map((version) => (version.id === versionId ? { ...version, leaf: id } : version));
  return { tree: { ...tree, nodes: [...tree.nodes, node], versions }, carried: [], nodeId: id };
}

/** Takes a piece out of one version. */
export function unfilePiece(tree: VersionTree, versionId: string, nodeId: string): VersionTree {
  const path = versionPath(tree, versionId);
  const at = path.findIndex(({ id }) => id === nodeId);
  if (at < 0) return tree;
  const { parent } = path[at]!;
  const later = path.slice(at + 1);
  if (later.length && versionsThrough(tree, nodeId).length > 1) return withCopies(tree, versionId, parent, later).tree;
  const nodes = tree.nodes.map((node) => (node.id === later[0]?.id ? { ...node, parent } : node));
  const leaf = later.at(-1)?.id ?? parent;
  const versions = tree.versions.map((version) => (version.id === versionId ? { ...version, leaf } : version));
  return withoutLoose({ ...tree, nodes, versions });
}

/** `split`: the last piece that both have from the start. `pieces`: in which the two differ. */
export function versionDiff(
  tree: VersionTree,
  versionId: string,
  otherId: string,
): { split: string | null; pieces: VersionPiece[] } {
  const [path, other] = [versionPath(tree, versionId), versionPath(tree, otherId)];
  const parted = path.findIndex(({ id }, index) => other[index]?.id !== id);
  const shared = parted < 0 ? path : path.slice(0, parted);
  const isSame = (piece: VersionPiece) => {
    const last = path.findLast((node) => node.piece === piece);
    const otherLast = other.findLast((node) => node.piece === piece);
    return last && otherLast && (last.id === otherLast.id || last.label === otherLast.label);
  };
  const pieces = [...new Set([...path, ...other].map(({ piece }) => piece))].filter((piece) => !isSame(piece));
  return { split: shared.at(-1)?.id ?? null, pieces };
}

/** Puts copies of pieces after `parent`, as the end of one version. */
function withCopies(tree: VersionTree, versionId: string, parent: string | null, nodes: readonly VersionNode[]) {
  const copies: VersionNode[] = [];
  for (const node of nodes) {
    const id = unusedId(`${node.id}'`, { nodes: [...tree.nodes, ...copies] });
    copies.push({ ...node, id, parent: copies.at(-1)?.id ?? parent });
  }
  const leaf = copies.at(-1)?.id ?? parent;
  const versions = tree.versions.map((version) => (version.id === versionId ? { ...version, leaf } : version));
  return {
    tree: withoutLoose({ ...tree, nodes: [...tree.nodes, ...copies], versions }),
    copies: copies.map(({ id }) => id),
  };
}

function unusedId(wanted: string, { nodes }: Pick<VersionTree, 'nodes'>): string {
  let id = wanted;
  while (nodes.some((node) => node.id === id)) id += "'";
  return id;
}

/** Pieces that no version has any more go. */
function withoutLoose(tree: VersionTree): VersionTree {
  const used = new Set(tree.versions.flatMap(({ id }) => versionPath(tree, id).map((node) => node.id)));
  return { ...tree, nodes: tree.nodes.filter(({ id }) => used.has(id)) };
}
