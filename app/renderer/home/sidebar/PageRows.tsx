/*
 * Lists the pages the app's parts provide for one place in the sidebar, top or foot, in the order
 * they are given. Each page brings its own icon, label, note and, if it has one, the content of a
 * peek.
 */
import { Peek } from '@vantora/kit/popups/Peek.tsx';
import { navigateTo } from '../../frame/navigation/navigateTo.ts';
import { useView } from '../../frame/navigation/viewStore.ts';
import type { AppParts, HomePageKind } from '../../frame/screens/appParts.ts';
import { useAppParts } from '../../frame/screens/AppPartsContext.ts';
import { SidebarRow } from '../../frame/SidebarRow.tsx';

type Page = NonNullable<AppParts['homePages'][HomePageKind]>;

/** The pages beside Home that this app has. */
export function PageRows({ place, folded }: { place: 'top' | 'foot'; folded: boolean }) {
  const { homePages } = useAppParts();
  return Object.entries(homePages)
    .filter(([, page]) => page.place === place)
    .map(([kind, page]) => <PageRow key={kind} kind={kind as HomePageKind} page={page} folded={folded} />);
}

/**
 * Stands in for a page without useIsThere. That one may be a hook, so PageRow calls it at each
 * render and before any return.
 */
const always = () => true;

function PageRow({ folded, kind, page }: { kind: HomePageKind; page: Page; folded: boolean }) {
  const { Peek: Inside, icon, label, note: Note, useIsThere = always } = page;
  // Marks the row as current and also turns its peek off, as the page is already in view.
  const isShown = useView(({ home }) => home.kind === kind);
  if (!useIsThere()) return null;
  const row = (
    <SidebarRow
      {...{ [`data-${kind}-row`]: '' }}
      icon={icon}
      label={label}
      note={Note && <Note />}
      current={isShown}
      folded={folded}
      hint={!Inside}
      onPress={() => void navigateTo({ kind })}
    />
  );
  // A page with a peek has its hint turned off above, so that the two do not open over each other.
  if (!Inside) return row;
  return (
    <Peek aria-label={label} disabled={isShown} trigger={<div data-place-peek={kind}>{row}</div>}>
      {(close) => <Inside onChosen={close} />}
    </Peek>
  );
}
