/*
 * Shows where the connection to the channel stands and offers the action that fits: check again,
 * connect or disconnect. What it draws follows from the publish state under ACCOUNT, which
 * readStatus and disconnect are called for; its own state is merely whether the popover is open.
 * The early returns go from an unknown status to an unconnected one, so the rest can count on a
 * connected channel.
 */
import { Button, buttonLook } from '@vantora/kit/controls/Button.tsx';
import { HoldToConfirmButton } from '@vantora/kit/controls/HoldToConfirmButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Popover } from '@vantora/kit/popups/Popover.tsx';
import { PopoverTitle } from '@vantora/kit/popups/PopoverTitle.tsx';
import { useState } from 'react';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { freshState } from '../publishState.ts';
import { usePublish } from '../publishStates.ts';
import { ACCOUNT, disconnect, readStatus } from '../publishStore.ts';
import { ConnectControl } from './ConnectCard.tsx';

/** The channel that films go to, and the way to let go of it. */
export function ChannelChip() {
  // Until the store has an entry for ACCOUNT, a fresh state stands in, so the fields below can be
  // read without checks.
  const state = usePublish((all) => all[ACCOUNT]) ?? freshState();
  const [isOpen, setOpen] = useState(false);
  const { disconnectFailed, error, status } = state;
  // Without a status there is either a failed check, which offers another try, or one that has
  // brought nothing yet, which draws nothing. This has to come before `status.connection` is read.
  if (!status)
    return error ? (
      <span className="flex items-center gap-2 text-tool text-ink-2">
        Couldn’t check your channel.
        <Button onClick={() => void readStatus(ACCOUNT)}>Check again</Button>
      </span>
    ) : null;
  if (!status.connection.connected)
    return (
      <span className="flex items-center gap-2 text-tool text-ink-2">
        {state.connect === 'idle' && 'Not connected'}
        <ConnectControl small />
      </span>
    );
  // The title can be missing, so each use below brings its own fallback.
  const title = status.connection.channelTitle;
  // disconnect answers with the channel's name, or null when it failed. The popover closes in both
  // cases, and the failure message stands outside it, so it stays readable. The returned boolean
  // tells the hold button whether it worked.
  async function letGo() {
    const name = await disconnect(ACCOUNT);
    setOpen(false);
    // Null has to be told apart from an empty name: an empty one still means success, and the
    // notice then says 'Disconnected YouTube'.
    if (name !== null) noticeChannel('share').showNotice(`Disconnected ${name || 'YouTube'}`);
    return name !== null;
  }
  return (
    <span className="flex flex-col items-end">
      <Popover
        open={isOpen}
        onOpenChange={setOpen}
        align="end"
        className="w-[300px]"
        aria-label={`Disconnect ${title ?? 'your channel'}?`}
        trigger={
          <Button className="text-tool">
            <span aria-hidden className="grid size-5 place-items-center rounded-full bg-chosen text-micro">
              {(title ?? 'Y').slice(0, 1).toUpperCase()}
            </span>
            {title ?? 'YouTube channel'}
            <span className="font-normal text-ink-2">YouTube</span>
            <Icon name="chevronDown" size={12} />
          </Button>
        }
      >
        <PopoverTitle>{`Disconnect ${title ?? 'your channel'}?`}</PopoverTitle>
        <p className="mt-1 text-ink-2">
          This removes Zentrik’s access to your YouTube account. Videos already on YouTube stay there. To publish again,
          you’ll connect in your browser.
        </p>
        <span className="mt-3 flex justify-end gap-2">
          <Button onClick={() => setOpen(false)}>Cancel</Button>
          <HoldToConfirmButton
            labels={{ idle: 'Hold to disconnect', holding: 'Keep holding', confirmed: 'Disconnecting' }}
            onConfirm={letGo}
            className={buttonLook('line', 'control')}
          />
        </span>
      </Popover>
      {disconnectFailed && (
        <span role="alert" className="text-micro text-failed">
          Couldn’t disconnect. Try again.
        </span>
      )}
    </span>
  );
}
