import type { PodcastVersions, VersionNode, VersionPiece, VersionTree } from './versions.ts';
import { versionDiff, versionPath } from './versionTree.ts';

/** More would leave no room for the pieces' names. */
const mostLanes = 6;

export interface VersionMapRow {
  node: VersionNode;
  /** From 0. */
  lane: number;
  /** The piece that this one branches off, where that is on another lane. */
  elbowFrom: string | null;
  /** Empty, or one for all versions that end here; `more`: how many others do. */
  endPills: { versionId: string; more: number; active: boolean }[];
}

/** All versions as one tree with a lane for each. `hidden`: versions for which there is no room. */
export function versionMapRows(
  tree: VersionTree,
  versionIds: readonly string[] = tree.versions.map(({ id }) => id),
): { rows: VersionMapRow[]; hidden: number } {
  const nodes = inTreeOrder(tree.nodes, null);
  const position = (leaf: string | null) =>
    Math.max(
      0,
      nodes.findIndex(({ id }) => id === leaf),
    );
  const chosen = tree.versions
    .filter(({ id }) => versionIds.includes(id))
    .sort((left, right) => position(left.leaf) - position(right.leaf));
  const shown = chosen.slice(0, mostLanes);
  const paths = shown.map(({ id }) => new Set(versionPath(tree, id).map((node) => node.id)));
  const laneOf = (nodeId: string | null) => paths.findIndex((path) => nodeId !== null && path.has(nodeId));

  const rows = nodes.flatMap((node): VersionMapRow[] => {
    const lane = laneOf(node.id);
    if (lane < 0) return [];
    const ending = shown.filter(({ leaf }) => leaf === node.id);
    const named = ending.find(({ id }) => id === tree.active) ?? ending[0];
    return [
      {
        node,
        lane,
        elbowFrom: node.parent !== null && laneOf(node.parent) !== lane ? node.parent : null,
        endPills: named ? [{ versionId: named.id, more: ending.length - 1, active: named.id === tree.active }] : [],
      },
    ];
  });
  return { rows, hidden: chosen.length - shown.length };
}

function inTreeOrder(nodes: readonly VersionNode[], parent: string | null): VersionNode[] {
  return nodes.filter((node) => node.parent === parent).flatMap((node) => [node, ...inTreeOrder(nodes, node.id)]);
}

/** What a version is, beside the one that is looked at. */
export function versionLine(
  { tree, lines }: Pick<PodcastVersions, 'tree' | 'lines'>,
  versionId: string,
  pieceName: (piece: VersionPiece) => string,
): string {
  const isActive = versionId === tree.active;
  const told = isActive ? undefined : lines?.[versionId];
  if (told) return told;
  const last = versionPath(tree, versionId).at(-1);
  const has = last ? `${pieceName(last.piece)}: ${last.label}` : 'Nothing yet';
  if (isActive) return `${has} · viewing`;
  const differing = versionDiff(tree, tree.active, versionId).pieces.length;
  if (differing === 0) return `${has} · same so far`;
  return `${has} · ${differing} ${differing === 1 ? 'difference' : 'differences'}`;
}
