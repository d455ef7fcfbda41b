import type { EffectNode } from '@vantora/core/lanes/effectChain.ts';

/** What the panel shows as one thing: a single effect, or all that one preset or equaliser wrote. */
export type ChainGroup =
  | { kind: 'preset'; runKey: string; preset: string; at: number[] }
  | { kind: 'eq'; eqId: string; at: number[] }
  | { kind: 'node'; index: number; nodeId: string | undefined; at: number[] };

type Named = Pick<EffectNode, 'id' | 'fromPreset' | 'fromEq' | 'fromCarve'>;

const groupOf = (node: Named, nodes: readonly Named[]): ChainGroup => {
  const { fromEq, fromPreset, id } = node;
  const all = (isOwn: (one: Named) => boolean) => nodes.flatMap((one, at) => (isOwn(one) ? at : []));
  if (fromEq !== undefined) return { kind: 'eq', eqId: fromEq, at: all((one) => one.fromEq === fromEq) };
  if (fromPreset !== undefined) {
    const at = all((one) => one.fromPreset === fromPreset);
    return { kind: 'preset', runKey: `${fromPreset}-${at[0]}`, preset: fromPreset, at };
  }
  const index = nodes.indexOf(node);
  return { kind: 'node', index, nodeId: id, at: [index] };
};

/** In the order of the chain. What makes room for a voice has a section of its own. */
export function chainGroups(nodes: readonly Named[]): ChainGroup[] {
  return nodes
    .map((node, index) => ({ node, index }))
    .filter(({ node }) => !node.fromCarve)
    .map(({ node, index }) => ({ group: groupOf(node, nodes), index }))
    .filter(({ group, index }) => group.at[0] === index)
    .map(({ group }) => group);
}
