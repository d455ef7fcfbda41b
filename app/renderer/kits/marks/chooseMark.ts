/*
 * Gathers the pictures that could stand for a kit and picks one of them by what was measured.
 * Candidates come out in order of preference, logo first, and that order settles what the
 * measurements leave open. The choice waits until each candidate has an entry in the facts, so a
 * picture that failed has to be entered as null.
 */
import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { isBeingRead, kitMarks, mainMark } from '../kitRecord.ts';
import { suitsTile, type PictureFacts } from './pictureFacts.ts';

export interface MarkCandidate {
  path: string;
  logo: boolean;
  /** A favicon, which is not also an icon of the brand. */
  site: boolean;
}

export function markCandidates(kit: BrandKit): MarkCandidate[] {
  const marks = kitMarks(kit);
  // Early marks count only while the kit is being read; after that its own marks stand alone.
  const early = isBeingRead(kit) ? (kit.summary?.scan?.early?.marks ?? []) : [];
  const logo = mainMark(kit)?.path ?? early.find(({ type }) => type === 'logo')?.url;
  const pathsOf = (take: (mark: (typeof marks)[0]) => boolean) => marks.filter(take).flatMap(({ path }) => path ?? []);
  const icons = pathsOf(({ kind, role }) => role === 'icon' || kind === 'symbol');
  const siteIcons = [
    ...pathsOf(({ role }) => role === 'favicon'),
    ...early.filter(({ type }) => type === 'icon').map(({ url }) => url),
  ];
  // The Set keeps the first place of a path that comes twice, so a logo that is also an icon stays
  // in front.
  return [...new Set([logo ?? '', ...icons, ...siteIcons])].filter(Boolean).map((path) => ({
    path,
    logo: path === logo,
    site: siteIcons.includes(path) && !icons.includes(path),
  }));
}

/** How well a mark stands out from what is around it. */
const contrast = ({ light }: PictureFacts, surface: number) => (light === null ? 0 : Math.abs(light - surface));

/** Nothing while one of them is still being measured, null when none has loaded. */
export function chooseMark(
  candidates: readonly MarkCandidate[],
  facts: Readonly<Record<string, PictureFacts | null>>,
  surface: number,
): MarkCandidate | null | undefined {
  if (candidates.some(({ path }) => !(path in facts))) return undefined;
  const loaded = candidates.flatMap((mark) => {
    const own = facts[mark.path];
    return own ? [{ mark, own, side: Math.min(own.width, own.height) }] : [];
  });
  const fitting = loaded.filter(({ own }) => suitsTile(own));
  // The larger shorter side wins, then a mark that is more than a favicon, then contrast: 96×64
  // and 64×64 tie at 64, and on a surface of 30 a light of 200 (170 away) beats one of 90 (60
  // away).
  const best = fitting.toSorted(
    (one, other) =>
      other.side - one.side ||
      Number(one.mark.site) - Number(other.mark.site) ||
      contrast(other.own, surface) - contrast(one.own, surface),
  )[0];
  const isLogo = ({ mark }: { mark: MarkCandidate }) => mark.logo;
  // A fitting logo wins at any size, while one of 200×48 comes after every fitting icon. No
  // candidates, or none loaded, gives null.
  return (fitting.find(isLogo) ?? best ?? loaded.find(isLogo) ?? loaded[0])?.mark ?? null;
}
