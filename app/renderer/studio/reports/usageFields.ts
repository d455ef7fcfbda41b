/** What is told of a failure says what kind of thing failed, and names none of the person's files or words. */
import { canaryBucket, evaluateCanary, type CanaryDecision } from '@vantora/core/contract/canaries.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';

export type UsageFields = Record<string, string | number>;

const TEXT_KINDS = new Map(
  Object.entries({ html: 'composition', htm: 'composition', css: 'style', js: 'script', json: 'data' }),
);

/** Tells two texts apart, and no more of them. */
const hashOf = (text: string) =>
  ['a', 'b', 'c', 'd'].map((salt) => canaryBucket(salt, text).toString(36).padStart(2, '0')).join('');

/** `paths`: one, or several with commas between them. */
export function pathFields(prefix: string, paths: string): UsageFields {
  const all = paths.split(',').flatMap((one) => one.trim() || []);
  const [path = paths] = all;
  const segments = path.split(/[\\/]/).filter(Boolean);
  const extension = /.\.([a-z\d]{1,8})$/i.exec(segments.at(-1) ?? '')?.[1]?.toLowerCase();
  const medium = kindOf(`file.${extension}`);
  return {
    [`${prefix}_ext`]: extension ?? 'none',
    [`${prefix}_kind`]: extension ? (TEXT_KINDS.get(extension) ?? (medium === 'other' ? 'asset' : medium)) : 'other',
    [`${prefix}_depth`]: Math.max(0, segments.length - 1),
    [`${prefix}_hash`]: hashOf(path),
    ...(all.length > 1 && { [`${prefix}_count`]: all.length }),
  };
}

export function errorShapeFields(prefix: string, message: string): UsageFields {
  const shape = message
    .split('\n')[0]!
    .replaceAll(/\b(?:https?|blob|data|file|[\w-]+-extension):\S*/g, '<url>')
    .replaceAll(/\S*[\\/]\S*/g, '<path>')
    .replaceAll(/(^|[\s(])[#.][a-z_][\w-]*/gi, '$1<sel>')
    .replaceAll(/".*?"|'.*?'|`.*?`|“.*?”/g, '?')
    .replaceAll(/\d+/g, '#');
  const status = /(?:\(|HTTP |status |failed: )([1-5]\d\d)\b/.exec(message)?.[1];
  return { [`${prefix}_shape`]: hashOf(shape), ...(status && { [`${prefix}_status`]: Number(status) }) };
}

declare const __STUDIO_VERSION__: string | undefined;
const tabId = crypto.randomUUID();

type Page = Pick<Window, 'innerWidth' | 'innerHeight'> & {
  screen: Pick<Screen, 'width' | 'height'>;
  navigator: Pick<Navigator, 'userAgent' | 'webdriver'>;
  location: Pick<Location, 'hash'>;
};

export function studioContextFields({ screen, innerWidth, innerHeight, navigator, location }: Page): UsageFields {
  // What follows the route's name is a project's.
  const route = /^#\/?([a-z-]+)/.exec(location.hash)?.[1];
  return {
    studio_version: typeof __STUDIO_VERSION__ === 'string' ? __STUDIO_VERSION__ : 'dev',
    agent_runtime: navigator.webdriver ? 'driven' : 'none',
    tab_id: tabId,
    screen_width: screen.width,
    screen_height: screen.height,
    viewport_width: innerWidth,
    viewport_height: innerHeight,
    user_agent: navigator.userAgent,
    url_hash: route ? `#${route}` : '',
    url_route_id: route ?? 'home',
  };
}

export interface RolloutFacts {
  /** By feature; one that is not listed is off. */
  rollouts: ReadonlyMap<string, { name: string; percentage: number }>;
  /** What the maker has decided for this installation. */
  record?: { forced: boolean; enabled: boolean };
  /** What the person has. */
  override?: boolean;
  sharesUsage: boolean;
  exclude: boolean;
  unitId: string;
}

/** Who shares no usage is in no cohort: nothing would be learned from them. */
export function studioRolloutDecision(
  feature: string,
  { rollouts, record, override, sharesUsage, exclude, unitId }: RolloutFacts,
): CanaryDecision | { enabled: false; reason: 'telemetry_opt_out' } {
  const rollout = rollouts.get(feature);
  if (!rollout) return { enabled: false, reason: 'out_of_cohort' };
  const input = { feature: rollout.name, percentage: rollout.percentage, exclude, unitId };
  const forced = record?.forced ? record.enabled : override;
  if (forced !== undefined) return evaluateCanary({ ...input, override: forced });
  if (!sharesUsage) return { enabled: false, reason: 'telemetry_opt_out' };
  if (exclude) return { enabled: false, reason: 'excluded' };
  return record
    ? { enabled: record.enabled, reason: record.enabled ? 'in_cohort' : 'out_of_cohort' }
    : evaluateCanary(input);
}
