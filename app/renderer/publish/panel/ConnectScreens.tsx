/*
 * Shows the card for each step of connecting a platform account: waiting for the browser, a
 * sign-in that timed out, lost access, a missing YouTube channel, and otherwise the first
 * invitation to connect. The view chooses the card and platformWords supplies the names in it.
 * Starting, cancelling and disconnecting are handed to the publish store, and what to show next
 * comes in through the props.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Spinner } from '@vantora/kit/marks/Spinner.tsx';
import { StatusCard } from '@vantora/kit/panels/StatusCard.tsx';
import type { ReactNode } from 'react';
import { platformWords } from '../platforms.data.ts';
import { connectionOf } from '../publishState.ts';
import { cancelConnect, connect, disconnect } from '../publishStore.ts';
import { BackToExport } from './BackToExport.tsx';
import type { ScreenProps } from './screenProps.ts';

/** From nothing to a channel that takes films. */
export function ConnectScreens({ project: { path }, state, view }: ScreenProps) {
  const { platform } = state;
  const { account, icon, name, signIn } = platformWords[platform];
  // The buttons of the screens that offer another try: the retry first, then an extra one if
  // given, then the way back. It can name go ahead of its declaration because it is called only
  // further down, once go is set.
  const ways = (again: string, more?: ReactNode) => (
    <>
      <Button kind="solid" onClick={go}>
        {again}
      </Button>
      {more}
      <BackToExport />
    </>
  );
  const go = () => void connect(path, platform);
  if (view === 'connecting')
    return (
      <StatusCard
        badge={<Spinner />}
        title="Finish signing in in your browser"
        actions={
          <Button kind="line" onClick={cancelConnect}>
            Cancel
          </Button>
        }
      >
        We opened {signIn} in your browser. Choose your account and allow access, then come back here. This panel
        updates on its own.
      </StatusCard>
    );
  if (view === 'signin_timed_out')
    return (
      <StatusCard badge="clock" title="Sign-in didn’t finish" actions={ways('Try again')}>
        We didn’t hear back from your browser. Nothing changed on your {name} account.
      </StatusCard>
    );
  if (view === 'reconnect') {
    // Without a connection or a channel title the sentence falls back to "your" and the platform's
    // word for an account.
    const target = connectionOf(state)?.channelTitle ?? `your ${account}`;
    const saved = platform === 'youtube' ? 'title and settings are' : 'settings are';
    return (
      <StatusCard badge={icon} tone="waiting" title={`Reconnect ${name}`} actions={ways(`Reconnect ${name}`)}>
        Zentrik can no longer post to {target}. Access may have been removed from your{' '}
        {platform === 'youtube' ? 'Google' : name} account. Nothing was uploaded, and your {saved} saved.
      </StatusCard>
    );
  }
  if (view === 'no_channel')
    return (
      <StatusCard
        badge="youtube"
        title="No YouTube channel found"
        actions={ways(
          'Reconnect YouTube',
          <Button kind="line" onClick={() => void disconnect(path)}>
            Disconnect
          </Button>,
        )}
      >
        This Google account doesn’t have a YouTube channel. Create one on YouTube, then connect again.
      </StatusCard>
    );
  // Reached by whatever view is not handled above. A start that failed is told under the button
  // through state.error, and the button stays for another try.
  return (
    <div className="flex flex-col gap-3">
      <p className="text-read text-ink-2">Connect your {account} once. Finished films then go out from here.</p>
      <Button kind="go" size="home" onClick={go}>
        Connect {name}
      </Button>
      {state.error && (
        <p role="alert" className="text-failed">
          Couldn’t open {signIn}. Try again.
        </p>
      )}
    </div>
  );
}
