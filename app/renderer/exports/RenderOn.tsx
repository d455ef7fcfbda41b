/*
 * Lets the person choose between rendering on this computer and in the cloud, with a line on what
 * the choice means. The choice and its limits live in `cloud`, and this only shows them and
 * reports changes. When the film is too big, a card offers to have its media moved, by sending a
 * ready-made request to the project's chat.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Segmented } from '@vantora/kit/controls/Segmented.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { useState } from 'react';
import { sendToProjectChat } from '../composer/send/sendRequest.ts';
import { systemWords } from '../frame/platform.ts';
import { failureSentence, noteError } from '../frame/reports.ts';
import { useCloudCost } from './useCloudCost.ts';
import type { CloudChoice } from './useCloudChoice.ts';

/**
 * Sent word for word as a chat message, so a change here changes what is asked for.
 */
const fitRequest =
  'This project is too big to render in the cloud. Move its biggest media files to my Zentrik assets and let the film play them by link. Keep the files on this computer too, and change nothing else in the film.';

/** Where the export is rendered, and what that means. Without a cloud only the latter: `hint`. */
export function RenderOn({ project, cloud, hint }: { project: Folder; cloud: CloudChoice; hint: string }) {
  // `block` is null when the cloud can take the film. Otherwise it is the reason: it disables the
  // cloud option and is shown in place of either hint.
  const { block, offered, setWhere, tooBig, where } = cloud;
  const here = `This ${systemWords.computer}`;
  if (!offered) return <p className="mb-3 text-ink-3">{hint}</p>;
  return (
    <div data-render-on className="mb-3 flex flex-col gap-1.5">
      <span className="text-ink-2">Render on</span>
      <Segmented
        label="Render on"
        value={where}
        onChange={setWhere}
        options={[
          {
            value: 'mac',
            label: here,
            icon: (
              <>
                <Icon name="laptop" size={15} />
                {here}
              </>
            ),
          },
          {
            value: 'cloud',
            label: block ? 'Cloud, not for this film' : 'Cloud',
            disabled: block !== null,
            icon: (
              <>
                <Icon name="cloud" size={15} />
                Cloud
              </>
            ),
          },
        ]}
      />
      <p data-render-on-hint className="text-ink-3">
        {block ?? (where === 'cloud' ? <CloudHint /> : hint)}
      </p>
      {tooBig && <FitCard project={project} cloud={cloud} />}
    </div>
  );
}

/**
 * A component of its own so that `useCloudCost` runs only while the cloud is chosen and not
 * blocked; called in `RenderOn`, the hook would run for local renders too.
 */
function CloudHint() {
  return <>Renders in the cloud, so you can keep working or close your laptop. {useCloudCost()}</>;
}

function FitCard({ project, cloud }: { project: Folder; cloud: CloudChoice }) {
  const [isSending, setSending] = useState(false);
  const [error, setError] = useState<string>();
  // Covers two stretches: the sending of the request, then the time for which `cloud` reports that
  // the film is being fitted. The button stays disabled through both.
  const isMoving = isSending || cloud.isBeingFitted;

  async function ask() {
    setSending(true);
    setError(undefined);
    try {
      await sendToProjectChat(project, fitRequest);
      // Marked only after the message has gone out, so a failed send leaves the request open to be
      // made again.
      cloud.setFitAsked(true);
    } catch (failure) {
      // Noted for the reports and also told to the person in the card.
      noteError(failure, 'fitCloud');
      setError(failureSentence(failure, 'Could not send. Try again.'));
    } finally {
      // Lowered after a failure too, or the button could not be pressed for another try.
      setSending(false);
    }
  }

  return (
    <div data-fit-cloud className="mt-1 flex flex-col items-start gap-1.5 rounded-control bg-sunk p-2.5">
      <b className="font-strong">Make it fit the cloud</b>
      <p className="text-ink-2">
        Move your big media to your Zentrik assets so the cloud fetches it by link. The files stay on this{' '}
        {systemWords.computer} too.
      </p>
      <Button kind="line" size="tool" disabled={isMoving} onClick={() => void ask()}>
        {isMoving ? 'Zibbo is moving your media…' : 'Ask Zibbo to do it'}
      </Button>
      {error && (
        <p role="alert" className="text-failed">
          {error}
        </p>
      )}
    </div>
  );
}
