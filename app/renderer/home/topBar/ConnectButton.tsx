import IconPlugConnected from '@tabler/icons-react/icons/IconPlugConnected';
import { useFlag } from '../../frame/flags.ts';
import { navigateTo } from '../../frame/navigation/navigateTo.ts';
import { TopBarButton } from '../../frame/TopBarButton.tsx';

/** Leads to where chat apps and agents are connected. */
export function ConnectButton() {
  const isOn = useFlag('desktop-mcp-connect');
  // There the menu of Claude leads to it.
  if (useFlag('desktop-new-home') || !isOn) return null;
  return (
    <TopBarButton
      icon={<IconPlugConnected aria-hidden size={15} stroke={1.75} />}
      label="Connect"
      onClick={() => void navigateTo({ kind: 'settings', section: 'agent' })}
    />
  );
}
