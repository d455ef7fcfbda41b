import { hashText } from '@vantora/studio-contracts/hashText.ts';

/** Features that are switched on for a part of all installations first, always the same part. */
export interface CanaryInput {
  feature: string;
  /** From 0 to 100; its whole part counts. */
  percentage: number;
  override?: boolean;
  exclude: boolean;
  /** Stands for the installation or the person. */
  unitId: string;
}

export interface CanaryDecision {
  enabled: boolean;
  reason: 'forced_on' | 'forced_off' | 'in_cohort' | 'out_of_cohort' | 'excluded' | 'no_unit_id';
  bucket?: number;
}

export function evaluateCanary({ feature, percentage, override, exclude, unitId }: CanaryInput): CanaryDecision {
  if (override !== undefined) return { enabled: override, reason: override ? 'forced_on' : 'forced_off' };
  const share = Math.min(100, Math.max(0, Math.trunc(percentage)));
  if (share === 0) return { enabled: false, reason: 'out_of_cohort' };
  if (share === 100) return { enabled: true, reason: 'in_cohort' };
  if (exclude) return { enabled: false, reason: 'excluded' };
  const id = unitId.trim();
  if (id === '') return { enabled: false, reason: 'no_unit_id' };
  const bucket = canaryBucket(feature, id);
  const enabled = bucket < share;
  return { enabled, reason: enabled ? 'in_cohort' : 'out_of_cohort', bucket };
}

/** From 0 to 99, the same for the same pair on every computer. */
export const canaryBucket = (feature: string, unitId: string): number => hashText(`${feature}\0${unitId}`) % 100;

export interface Canary {
  name: string;
  percentage: number;
  /** The day by which it is to be on for all, or gone. */
  until: `${number}-${number}-${number}`;
}

/** No feature is being tried out at present. */
export const CANARIES: readonly Canary[] = [];

export function findCanary(name: string, canaries = CANARIES): Canary | undefined {
  return canaries.find((canary) => canary.name === name);
}

export function overdueCanaries(today: Date, canaries = CANARIES): Canary[] {
  return canaries.filter(({ until }) => until < today.toISOString().slice(0, 10));
}

/** The environment variable that forces a canary on or off. */
export const canaryEnvVar = (name: string) => `VANTORA_CANARY_${name.toUpperCase().replaceAll(/[^A-Z\d]+/g, '_')}`;

export function parseCanaryOverride(text: string | undefined): boolean | undefined {
  const word = text?.trim().toLowerCase() ?? '';
  if (['1', 'true', 'on', 'yes'].includes(word)) return true;
  return ['0', 'false', 'off', 'no'].includes(word) ? false : undefined;
}
