import type { Seconds } from '../units.ts';

/** What presenters are made to speak with, the usual one first. */
export const avatarEngines = {
  orrery_4: 'Orrery 4',
  orrery_5: 'Orrery 5',
  'zentrik-orrery-6-swift': 'Orrery 6 Swift',
  'zentrik-orrery-6': 'Orrery 6 Plume',
} as const;
export type AvatarEngine = keyof typeof avatarEngines;
export const avatarEngineIds = Object.keys(avatarEngines) as [AvatarEngine, ...AvatarEngine[]];

/** How a script is said. */
export const deliveries = ['auto', 'friendly', 'confident', 'casual', 'sincere'] as const;
export type Delivery = (typeof deliveries)[number];

export const isOrrery6 = (engine: string | undefined): boolean => engine?.startsWith('zentrik-orrery-6') ?? false;

interface Options {
  engine?: string | undefined;
  enhance?: object | undefined;
  motion_expressiveness?: string | undefined;
  motion_prompt?: string | undefined;
  resolution?: string | undefined;
  avatar_group_id?: string | undefined;
  avatar_id?: string | undefined;
}

/** Why a presenter cannot be made to speak so; null where it can. `hasOrrery6`: the newest engine may be used. */
export function avatarRefusal({ engine, enhance, resolution, ...wish }: Options, hasOrrery6: boolean): string | null {
  const isMoved = (wish.motion_prompt ?? wish.motion_expressiveness) !== undefined;
  const isNewest = isOrrery6(engine);
  if (!hasOrrery6 && (isNewest || isMoved || enhance))
    return "Orrery 6 isn't on yet. Use orrery_4 or orrery_5, without motion_prompt, motion_expressiveness or enhance.";
  if (isMoved && !isNewest)
    return 'motion_prompt and motion_expressiveness need an Orrery 6 engine: zentrik-orrery-6-swift or zentrik-orrery-6.';
  if (isNewest && resolution === '720p')
    return 'Orrery 6 renders at 1080p here, not 720p: leave resolution out or pass 1080p.';
  if (enhance && !isNewest) return 'enhance needs an Orrery 6 engine: zentrik-orrery-6-swift or zentrik-orrery-6.';
  if ((wish.avatar_group_id ?? wish.avatar_id) === undefined)
    return 'Name the avatar: avatar_group_id from media.find kind avatar.';
  return null;
}

const pauseMark = /<break\s+time="([\d.]+)(ms|s)"\s*\/>/gi;
const countOf = (text: string, what: RegExp) => text.match(what)?.length ?? 0;

/** About how long a script is spoken, rounded up. A faster voice never shortens it. Nothing where nothing is said. */
export function scriptSeconds(script: string, speed = 1): Seconds | undefined {
  let pauses = 0;
  const said = script
    .replaceAll(pauseMark, (_mark, time: string, unit: string) => {
      pauses += Number(time) / (unit.toLowerCase() === 'ms' ? 1000 : 1);
      return ' ';
    })
    .trim();
  if (!said || !(speed > 0 && Number.isFinite(speed))) return undefined;
  const spoken = Math.max(
    countOf(said, /\S+/g) / 2,
    countOf(said, /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]/gu) / 3,
    countOf(said, /\p{L}\p{M}*/gu) / 10 + countOf(said, /\p{Nd}/gu) / 2,
  );
  return Math.ceil(spoken / Math.min(1, speed) + pauses);
}
