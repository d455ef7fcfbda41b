/*
 * Draws a one-line strip from the status that useFirstVideo holds, and nothing while there is none
 * or it is idle. A running build gets its narration, bars and percentage, with buttons that call
 * the desktop app to skip or stop it. Any other state gets a sentence that can be dismissed and,
 * where the build failed or was stopped, a button that sends a request to finish the missing
 * scenes.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import type { OnboardingStatus } from '@vantora/studio-contracts/onboarding/onboardingStatus.ts';
import { useState } from 'react';
import { sendOrTell } from '../../composer/send/sendRequest.ts';
import { noticeChannel } from '../../frame/notices/noticeStore.ts';
import { failureSentence } from '../../frame/reports.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { buildProgress, useFirstVideo } from '../../studio/buildState.ts';

const { showNotice } = noticeChannel('onboarding');
/**
 * Idle and running have no entry, as BuildStrip returns before it looks either up. Any further
 * state that gets as far as the lookup needs its sentence here.
 */
const sentences = {
  done: 'Play it, click the picture to comment on an element, or ask for a change.',
  failed: 'Your first video could not be finished.',
  stopped: 'Stopped. Your video is unfinished.',
  skipped: 'The first video was skipped. Ask for a film of your own.',
};
const strip = 'mx-2 mb-1 flex h-9 flex-none items-center gap-3 rounded-panel bg-sunk pr-1.5 pl-3 text-tool';

/** How far the person's first video is, and what can be done about it. */
export function BuildStrip() {
  // All hooks run before the early returns, since React needs the same ones in the same order at
  // each render.
  const { path } = useFilm();
  const status = useFirstVideo((first) => first.status);
  // Holds the state that was dismissed, not a yes or no: a strip closed at 'stopped' still shows
  // up when the status turns to 'failed' or 'done'.
  const [dismissed, setDismissed] = useState<OnboardingStatus['state']>();
  if (!status || status.state === 'idle' || status.state === dismissed) return null;
  if (status.state === 'running') return <Progress status={status} />;
  const { state, message } = status;
  function goOn() {
    // Hides the strip at the click; the request below is not waited for.
    setDismissed(state);
    void sendOrTell({ project: path, words: 'Finish this video: make the scenes that are still missing.' });
  }
  return (
    <div role="status" className={strip}>
      <span className={`min-w-0 flex-1 truncate ${state === 'failed' ? 'text-failed' : ''}`}>
        {sentences[state]} {state === 'failed' && message}
      </span>
      {(state === 'failed' || state === 'stopped') && (
        <Button size="tool" kind="line" onClick={goOn}>
          Try again
        </Button>
      )}
      <IconButton size="tool" label="Dismiss" onClick={() => setDismissed(state)}>
        <Icon name="close" size={14} />
      </IconButton>
    </div>
  );
}

function Progress({ status }: { status: OnboardingStatus }) {
  const { path } = useFilm();
  const { done, total, narration, bars } = buildProgress(status);
  // A total of 0 would divide to NaN, so it counts as 0 per cent. With 2 done of 3 this gives 67.
  const percent = total > 0 ? Math.round((done / total) * 100) : 0;
  // Makes a click handler that hands the film's path to `call`. Success changes nothing here, as
  // the strip follows the status alone; a rejection becomes an error notice, worded with the help
  // of `otherwise`.
  const act = (call: (project: string) => Promise<void>, otherwise: string) => () =>
    void call(path).catch((failure: unknown) => showNotice(failureSentence(failure, otherwise), 'error'));
  return (
    <div data-onboarding-bar className={strip}>
      <LiveDiamond beats />
      <b className="font-strong">Onboarding</b>
      <span role="status" className="w-64 truncate">
        {narration}
      </span>
      <span
        role="progressbar"
        aria-label="Onboarding progress"
        aria-valuemin={0}
        aria-valuemax={100}
        aria-valuenow={percent}
        className="flex min-w-0 flex-1 gap-0.5"
      >
        {bars.map(({ name, share, isDone }) => (
          <i
            key={name}
            className={`h-[3px] rounded-[2px] ${isDone ? 'bg-ink' : 'bg-line-strong'}`}
            style={{ width: `${share * 100}%` }}
          />
        ))}
      </span>
      <span className="figures text-ink-3">{percent}%</span>
      <Button size="tool" onClick={act(desktop.onboarding.skip, 'Could not skip the first video.')}>
        Skip to my video
      </Button>
      <Button size="tool" kind="line" onClick={act(desktop.onboarding.stop, 'Could not stop the build.')}>
        Stop
      </Button>
    </div>
  );
}
