/*
 * Shows a brand as a tinted tile with its best mark, or its initial where no mark can be used.
 * `KitMark` works out the candidates and how bright the tile is, and `MarkPicker` chooses among
 * them by the facts known about each picture. The candidates are rendered, unchosen ones
 * invisibly, because loading is what yields those facts: `MarkPicture` stores them, and the picker
 * chooses again. The site's own icon is asked for only when the marks do not do.
 */
import { classNames } from '@vantora/kit/classNames.ts';
import type { BrandKit } from '@vantora/studio-contracts/brandKits/brandKit.ts';
import { useEffect, useEffectEvent, useState } from 'react';
import { brightness } from '../colour.ts';
import { useKitMedia } from '../kitMedia.ts';
import { initialOf, mainColor, siteOf } from '../kitRecord.ts';
import { chooseMark, markCandidates, type MarkCandidate } from './chooseMark.ts';
import { forgetFailures, keepFacts, loadedPictureFacts, plateFor, suitsTile, useFacts } from './pictureFacts.ts';

interface KitMarkProps {
  /** Nothing while it is being read, null where it cannot be. */
  kit: BrandKit | null | undefined;
  name: string;
  /** Its size, and that of its initial. */
  className: string;
}

const paper = 240;

/** A brand at a glance: its best mark on a tile in its main colour. */
export function KitMark({ className, kit, name }: KitMarkProps) {
  const main = kit && mainColor(kit);
  const marks = kit ? markCandidates(kit) : [];
  const site = kit ? siteOf(kit) : undefined;
  // The same 24 to 76 mix as the tile's colour, in brightness: a main colour of 40 gives 9.6 +
  // 182.4 = 192. Keep both in step, as marks are judged against this.
  const surface = 0.24 * ((main && brightness(main)) || paper) + 0.76 * paper;
  return (
    <span
      data-kit-mark
      aria-hidden
      className={classNames(
        'relative grid flex-none place-items-center overflow-hidden rounded-[28%] font-strong text-ink',
        className,
      )}
      style={{
        backgroundColor: main
          ? `color-mix(in srgb, ${main} 24%, var(--raised))`
          : 'color-mix(in srgb, var(--ink) 10%, transparent)',
      }}
    >
      {kit && (marks.length > 0 || site) ? (
        <MarkPicker
          key={marks.map(({ path }) => path).join()}
          {...{ marks, site, surface }}
          initial={initialOf(name)}
        />
      ) : (
        kit !== undefined && initialOf(name)
      )}
    </span>
  );
}

interface MarkPickerProps {
  marks: MarkCandidate[];
  site: string | undefined;
  surface: number;
  initial: string;
}

function MarkPicker({ initial, marks, site, surface }: MarkPickerProps) {
  const facts = useFacts();
  // Gives failed pictures a new chance once per mount. The picker's key is its list of paths, so a
  // changed list mounts it anew.
  const tryAgain = useEffectEvent(() => forgetFailures(marks.map(({ path }) => path)));
  useEffect(() => tryAgain(), []);
  // Undefined is treated as not settled yet, null as no mark that can be used.
  const first = chooseMark(marks, facts, surface);
  const fits = first && suitsTile(facts[first.path]!);
  // Asked only once the choice is settled, does not suit the tile, and no candidate comes from the
  // site already.
  const icon = useSiteIcon(first !== undefined && !fits && !marks.some((mark) => mark.site) ? site : undefined);
  const all = icon ? [...marks, { path: icon, logo: false, site: true }] : marks;
  // While the icon's own facts leave the choice open, the earlier one stays.
  const chosen = icon ? (chooseMark(all, facts, surface) ?? first) : first;
  const own = chosen ? facts[chosen.path] : undefined;
  return (
    <>
      {own && <span className="absolute inset-0" style={{ backgroundColor: plateFor(own, surface) }} />}
      {chosen === null && icon !== undefined && initial}
      {all
        .filter(({ path }) => facts[path] !== null)
        .map(({ path }) => (
          <MarkPicture key={path} path={path} isShown={path === chosen?.path} />
        ))}
    </>
  );
}

/** Nothing until it is known, null where the site has none. */
function useSiteIcon(site: string | undefined): string | null | undefined {
  // Kept with its site, so that the answer for a former site is not taken for the present one.
  const [found, setFound] = useState<{ site: string; icon: string | null }>();
  useEffect(() => {
    if (!site) return;
    // Turns false on unmount or a change of site, so a late answer is dropped.
    let isWanted = true;
    const keep = (icon: string | null) => isWanted && setFound({ site, icon });
    desktop.brandKits.siteIcon(site).then(keep, () => keep(null));
    return () => {
      isWanted = false;
    };
  }, [site]);
  // An icon already found stays when the caller stops asking.
  if (!site) return found?.icon ?? null;
  return found?.site === site ? found.icon : undefined;
}

function MarkPicture({ isShown, path }: { path: string; isShown: boolean }) {
  const isInline = path.startsWith('data:');
  // The hook must run on each render, so an inline picture passes undefined instead of skipping
  // it.
  const served = useKitMedia(isInline ? undefined : path);
  const address = isInline ? path : served;
  const facts = useFacts((all) => all[path]);
  useEffect(() => {
    if (address === null) keepFacts(path, null);
  }, [address, path]);
  if (!address) return null;
  // Percent of padding: none while the facts are unknown or for a picture that is a tile itself,
  // 15 for one that suits the tile, else 6.
  const margin = !facts || facts.tile ? 0 : suitsTile(facts) ? 15 : 6;
  return (
    <img
      src={address}
      alt=""
      crossOrigin="anonymous"
      draggable={false}
      className={classNames('absolute size-full object-scale-down', !isShown && 'invisible')}
      style={{ padding: `${margin}%` }}
      onLoad={({ currentTarget }) => keepFacts(path, loadedPictureFacts(currentTarget))}
      onError={() => keepFacts(path, null)}
    />
  );
}
