import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { navigateTo } from '../../frame/navigation/navigateTo.ts';
import { useAppParts } from '../../frame/screens/AppPartsContext.ts';
import { PageRows } from './PageRows.tsx';
import { SidebarRow } from '../../frame/SidebarRow.tsx';

export function SidebarFoot({ folded }: { folded: boolean }) {
  const { settings } = useAppParts();
  return (
    <div className="flex flex-none flex-col gap-px pt-1.5">
      <PageRows place="foot" folded={folded} />
      {settings && (
        <SidebarRow
          icon={<Icon name="settings" />}
          label="Settings"
          folded={folded}
          onPress={() => void navigateTo({ kind: 'settings' })}
        />
      )}
    </div>
  );
}
