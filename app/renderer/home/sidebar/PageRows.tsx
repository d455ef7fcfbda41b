import { navigateTo } from '../../frame/navigation/navigateTo.ts';
import { useView } from '../../frame/navigation/viewStore.ts';
import type { HomePageKind } from '../../frame/screens/appParts.ts';
import { useAppParts } from '../../frame/screens/AppPartsContext.ts';
import { SidebarRow } from '../../frame/SidebarRow.tsx';

/** The pages beside Home that this app has. */
export function PageRows({ place, folded }: { place: 'top' | 'foot'; folded: boolean }) {
  const { homePages } = useAppParts();
  const shown = useView(({ home }) => home.kind);
  return Object.entries(homePages)
    .filter(([, page]) => page.place === place)
    .map(([kind, { label, icon, note: Note }]) => (
      <SidebarRow
        key={kind}
        icon={icon}
        label={label}
        note={Note && <Note />}
        current={shown === kind}
        folded={folded}
        onPress={() => void navigateTo({ kind: kind as HomePageKind })}
      />
    ));
}
