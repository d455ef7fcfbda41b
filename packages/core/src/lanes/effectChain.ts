/** The JSON of `data-fx-chain`: the effects that a sound passes through, in their order. */
import { EFFECT_TYPES, type EffectParameter, type EffectType, type NumberParameter } from './effectTypes.data.ts';

export interface EffectNode {
  type: EffectType;
  /** Lanes name a node by it. */
  id?: string;
  label?: string;
  enabled: boolean;
  /** Every parameter of the type, each in its range. */
  params: Record<string, number>;
  /** Who wrote the node, and may write it anew: a preset, an equaliser, the leveller, or what makes room for a voice. */
  fromPreset?: string;
  presetAmount?: number;
  fromEq?: string;
  fromLeveller?: true;
  fromCarve?: true;
}

export interface ChainFile {
  version: 1;
  nodes: EffectNode[];
}

class ChainFileError extends Error {
  override name = 'ChainFileError';
}

export function parseChainFile(text: string): ChainFile {
  let file: unknown;
  try {
    file = JSON.parse(text);
  } catch (failure) {
    throw new ChainFileError(`Chain file is not valid JSON: ${(failure as Error).message}`);
  }
  if (!isRecord(file)) throw new ChainFileError('Chain file must be a JSON object.');
  if (file.version !== 1) throw new ChainFileError(`Unsupported chain version: ${String(file.version)}`);
  if (!Array.isArray(file.nodes)) throw new ChainFileError('Chain file is missing a `nodes` array.');
  return { version: 1, nodes: file.nodes.map(readNode) };
}

/** A chain that cannot be read leaves the sound as it is; the linter tells of it. */
export function readChain(text: string | null): ChainFile {
  try {
    if (text) return parseChainFile(text);
  } catch {
    // told by the linter
  }
  return { version: 1, nodes: [] };
}

function readNode(node: unknown, index: number): EffectNode {
  if (!isRecord(node)) throw new ChainFileError(`Node ${index} is not an object.`);
  const { type } = node;
  if (typeof type !== 'string' || !isEffectType(type))
    throw new ChainFileError(`Node ${index} has unknown effect type: ${String(type)}`);
  const texts = (['id', 'label', 'fromPreset', 'fromEq'] as const).flatMap((key) => {
    const value = node[key];
    return typeof value === 'string' && value !== '' ? [[key, value] as const] : [];
  });
  return {
    type,
    ...Object.fromEntries(texts),
    enabled: node.enabled !== false,
    params: normalizeEffectParams(type, isRecord(node.params) ? node.params : {}),
    ...(Number.isFinite(node.presetAmount) && { presetAmount: node.presetAmount as number }),
    ...(node.fromLeveller === true && { fromLeveller: true }),
    ...(node.fromCarve === true && { fromCarve: true }),
  };
}

const isEffectType = (type: string): type is EffectType => Object.hasOwn(EFFECT_TYPES, type);

const parametersOf = (type: EffectType): readonly EffectParameter[] => EFFECT_TYPES[type].params;

export function numberParameter(type: EffectType, key: string): NumberParameter | undefined {
  return parametersOf(type).find((one): one is NumberParameter => one.key === key && one.kind === 'number');
}

/** What the sound really passes through. A filter that is twice as steep is the same filter twice. */
export function playedNodes({ nodes }: ChainFile): EffectNode[] {
  return nodes.filter(({ enabled }) => enabled).flatMap((node) => (node.params.slope === 24 ? [node, node] : [node]));
}

/** How a lane goes from one value of a parameter to the next. */
export const scaleOf = (type: EffectType, key: string) => numberParameter(type, key)?.scale;

export function normalizeEffectParams(type: EffectType, given: Record<string, unknown>): Record<string, number> {
  return Object.fromEntries(
    parametersOf(type).map((parameter) => [
      parameter.key,
      readValue(parameter, given[parameter.key]) ?? parameter.default,
    ]),
  );
}

function readValue(parameter: EffectParameter, value: unknown): number | undefined {
  if (parameter.kind === 'enum') return parameter.options.find((option) => option.value === value)?.value;
  const number = typeof value === 'string' && value.trim() !== '' ? Number(value) : value;
  return Number.isFinite(number) ? Math.min(parameter.max, Math.max(parameter.min, number as number)) : undefined;
}

/** An id that no node of the chain has. */
export function freshNodeId({ nodes }: ChainFile, type: EffectType): string {
  const taken = new Set(nodes.map(({ id }) => id));
  let number = 1;
  while (taken.has(`${type}-${number}`)) number += 1;
  return `${type}-${number}`;
}

/** The bands that an equaliser wrote, in their order. */
export function readEqBands({ nodes }: ChainFile, eq: string) {
  return nodes
    .filter(({ fromEq, type }) => fromEq === eq && ['lowshelf', 'peaking', 'highshelf'].includes(type))
    .map(({ label, type, params }) => ({
      name: label ?? type,
      frequency: params.frequency!,
      gain: params.gain!,
      q: params.q!,
      kind: type,
    }));
}

/** Puts a preset's nodes into a chain; where they stood before, they stand again. */
export function applyEffectPreset(
  chain: ChainFile,
  preset: { id: string; nodes: (chain: ChainFile) => EffectNode[] },
  { replaceChain = false } = {},
): ChainFile {
  const isOwn = ({ fromPreset }: EffectNode) => fromPreset === preset.id;
  const first = chain.nodes.findIndex(isOwn);
  const others = replaceChain ? [] : chain.nodes.filter((node) => !isOwn(node));
  const made = preset.nodes({ version: 1, nodes: others }).map((node) => ({ ...node, fromPreset: preset.id }));
  return { version: 1, nodes: others.toSpliced(first === -1 ? others.length : first, 0, ...made) };
}

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null;
}
