/** The JSON of `data-vfx`: effects that a video, picture or canvas passes through besides its colour grade. */
import { EFFECT_RANGES, type DetailKey, type EffectKey } from './gradingKeys.data.ts';
import { normalizeVnaColorGrading, type ColorGrading } from './normalizeGrading.ts';

const VNA_VFX_CHAIN_VERSION = 1;

interface VisualEffect {
  type: EffectKey | 'vignette' | 'grain';
  enabled: boolean;
  /** `amount` from 0 to 1; vignette and grain also take what shapes them, by the names that a grade uses. */
  params: Record<string, number>;
}

/**
 * Its own name lets a caller tell a bad chain from other failures.
 */
class VfxChainError extends Error {
  override name = 'VfxChainError';
}

const TYPES = [...Object.keys(EFFECT_RANGES), 'vignette', 'grain'] as VisualEffect['type'][];

/**
 * Throws at the first fault, so a chain is read whole or not at all. Nodes that are off are kept
 * and marked, and parameters that are not finite numbers are dropped.
 */
export function parseVfxChain(text: string): VisualEffect[] {
  let file: unknown;
  try {
    file = JSON.parse(text);
  } catch (failure) {
    throw new VfxChainError(`Chain file is not valid JSON: ${(failure as Error).message}`);
  }
  if (!isRecord(file)) throw new VfxChainError('Chain file must be a JSON object.');
  if (file.version !== VNA_VFX_CHAIN_VERSION)
    throw new VfxChainError(`Unsupported chain version: ${String(file.version)}`);
  if (!Array.isArray(file.nodes)) throw new VfxChainError('Chain file is missing a `nodes` array.');
  return file.nodes.map((node: unknown, index) => {
    if (!isRecord(node)) throw new VfxChainError(`Node ${index} is not an object.`);
    const type = TYPES.find((name) => name === node.type);
    if (!type) throw new VfxChainError(`Node ${index} has unknown effect type: ${String(node.type)}`);
    const params = Object.entries(isRecord(node.params) ? node.params : {});
    return {
      type,
      enabled: node.enabled !== false,
      params: Object.fromEntries(params.filter((entry): entry is [string, number] => Number.isFinite(entry[1]))),
    };
  });
}

/** The grade with the chain's effects in it. An unreadable chain changes nothing. */
export function addVisualEffects(grade: ColorGrading | null, text: string | null): ColorGrading | null {
  if (!text) return grade;
  let chain: VisualEffect[];
  try {
    chain = parseVfxChain(text).filter(({ enabled }) => enabled);
  } catch {
    // One faulty node is enough to leave out the effects of all the others.
    return grade;
  }
  // Without a grade the effects are put on a neutral one, so a readable chain gives a grade even
  // when all its nodes are off.
  const base = grade ?? normalizeVnaColorGrading({})!;
  // Copies, so that the caller's grade is not changed below.
  const [details, effects]: Record<string, number>[] = [{ ...base.details }, { ...base.effects }];
  for (const { type, params } of chain) {
    const { amount = 0.5, ...shapes } = params;
    // For an effect the stronger value wins: bloom 0.6 in the grade stays against a node of 0.3.
    // Vignette and grain take the node's values instead, and a later node replaces an earlier one.
    if (type in EFFECT_RANGES) effects![type] = Math.max(effects![type] ?? 0, amount);
    else Object.assign(details!, shapes, { [type as DetailKey]: amount });
  }
  // Normalizing again limits the amounts, 3 becoming 1, and drops unknown shape names. Only these
  // two sections are taken from it; the rest stays that of the base.
  const { details: shaped, effects: limited } = normalizeVnaColorGrading({ details, effects })!;
  return { ...base, details: shaped, effects: limited };
}

/**
 * Lists pass too, but as a file or a node they fail at the version or type check that follows.
 */
function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null;
}
