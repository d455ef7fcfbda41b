/** The JSON of `data-fx-chain`: the effects that a sound passes through, in their order. */

/** Those that both the preview and the film can make. */
const EFFECT_TYPES = [
  'gain',
  'lowshelf',
  'highshelf',
  'peaking',
  'lowpass',
  'highpass',
  'compressor',
  'limiter',
] as const;
type EffectType = (typeof EFFECT_TYPES)[number];

export interface EffectNode {
  type: EffectType;
  /** Lanes name a node by it. */
  id?: string;
  label?: string;
  enabled: boolean;
  params: Record<string, unknown>;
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

function readNode(node: unknown, index: number): EffectNode {
  if (!isRecord(node)) throw new ChainFileError(`Node ${index} is not an object.`);
  const type = EFFECT_TYPES.find((name) => name === node.type);
  if (!type) throw new ChainFileError(`Node ${index} has unknown effect type: ${String(node.type)}`);
  const { id, label, enabled, params } = node;
  return {
    type,
    ...(typeof id === 'string' ? { id } : {}),
    ...(typeof label === 'string' ? { label } : {}),
    enabled: enabled !== false,
    params: isRecord(params) ? params : {},
  };
}

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null;
}
