/*
 * Draws one small tile in the first of three states that applies: a link icon without a site, the
 * site's icon, or the first letter of its host.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { inkOn } from '../colour.ts';
import type { TypedSite } from './useTypedSite.ts';

/** The site that is being typed, by its icon. */
export function SiteMark({ site }: { site: TypedSite | null }) {
  const tile = 'grid size-7 flex-none place-items-center overflow-hidden rounded-control inset-ring inset-ring-line';
  if (!site)
    return (
      <span className={`${tile} bg-hover text-ink-2`}>
        <Icon name="link" size={15} />
      </span>
    );
  if (site.icon)
    return (
      <span className={`${tile} bg-white`}>
        <img src={site.icon} alt="" className="size-[18px] object-contain" />
      </span>
    );
  // Without an icon, useTypedSite derives `main` from the host, so the same host keeps its colour.
  return (
    <span className={`${tile} font-strong`} style={{ backgroundColor: site.main, color: inkOn(site.main) }}>
      {site.host.charAt(0).toUpperCase()}
    </span>
  );
}
