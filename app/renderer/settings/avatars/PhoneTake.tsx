/*
 * Takes a recording from a phone into the project, as a small state machine held in `phase`. The
 * first effect asks for a code, draws it, and polls until the phone is done, the code ends or
 * something fails. Reaching 'coming' starts the second effect, which fetches the take and hands
 * its path to onTaken. A failed fetch keeps the code, so the person can go back to 'coming'
 * without recording again. Both effects carry their own isOver flag, so nothing is set or reported
 * after they have been cleaned up.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import type { Folder, ProjectPath } from '@vantora/studio-contracts/units.ts';
import { correction, generate } from 'lean-qr';
import { toSvgPath } from 'lean-qr/extras/svg';
import { useEffect, useState } from 'react';
import { failureSentence } from '../../frame/reports.ts';

interface PhoneTakeProps {
  project: Folder;
  /**
   * Part of what the fetching effect depends on: a caller that passes a new function on each
   * render makes the fetch start over while it is under way, so keep it stable.
   */
  onTaken: (take: { project: Folder; footage: ProjectPath }) => void;
  onCancel: () => void;
}

/**
 * Only the phases with `code` can lead to a fetch. A failure before the recording is done has
 * none, and so offers only the way back.
 */
type Phase =
  | { at: 'asking' }
  | { at: 'waiting'; code: string; path: string; size: number }
  | { at: 'coming'; code: string }
  /** `code`: the take is there, and can be fetched once more. */
  | { at: 'failed'; message: string; code?: string };

/**
 * Waited before each look, the first included. A code that lasts 60 seconds gets about thirty
 * looks at most, fewer when the answers are slow.
 */
const pauseMs = 2_000;

/** The phone follows a code, records, and the take comes into the project. */
export function PhoneTake({ onCancel, onTaken, project }: PhoneTakeProps) {
  const [phase, setPhase] = useState<Phase>({ at: 'asking' });
  useEffect(() => {
    let isOver = false;
    const follow = async () => {
      const begun = await desktop.avatars.phoneCode({ lang: navigator.language });
      // A refusal arrives as a value, not as a rejection. Throwing it sends it to the same catch
      // as a failed request or a code that cannot be drawn.
      if ('at' in begun) throw new Error(begun.message);
      const { code, seconds, url } = begun;
      const drawn = generate(url, { minCorrectionLevel: correction.M });
      // The person may have left while the code was asked for; without this the polling would
      // begin for a component that is gone.
      if (isOver) return;
      // The size is kept for the viewBox, which adds a margin of three squares on each side: a
      // drawing of 25 gets a box of 31 that begins at -3.
      setPhase({ at: 'waiting', code, path: toSvgPath(drawn), size: drawn.size });
      for (const end = Date.now() + seconds * 1000; Date.now() < end;) {
        await new Promise((settle) => setTimeout(settle, pauseMs));
        if (isOver) return;
        // Somebody is recording: a look that fails is no reason to give up.
        const now = await desktop.avatars.phoneStatus({ code }).catch(() => undefined);
        // A failed look gives undefined and a refusal has no `state`; both count as still waiting,
        // and only the deadline or 'ended' stops the loop.
        const state = now && 'state' in now ? now.state : 'waiting';
        if (state === 'ended') break;
        // isOver is asked again because the component may have gone while the status was on its
        // way.
        if (state === 'done') return isOver || setPhase({ at: 'coming', code });
      }
      if (!isOver) setPhase({ at: 'failed', message: 'The code has ended. Go back and ask for a new one.' });
    };
    follow().catch((failure: unknown) => isOver || setPhase({ at: 'failed', message: failureSentence(failure) }));
    return () => {
      isOver = true;
    };
  }, []);

  // Only the code is taken out, so the effect below depends on a string and not on the phase
  // object. It turns undefined on failure, and so pressing "Fetch it again" with the same code is
  // a change that runs the effect once more.
  const coming = phase.at === 'coming' ? phase.code : undefined;
  useEffect(() => {
    if (coming === undefined) return;
    let isOver = false;
    // Passing the code along is what makes the button for another fetch appear.
    const fail = (message: string) => isOver || setPhase({ at: 'failed', message, code: coming });
    desktop.avatars.phoneTake({ projectPath: project, code: coming }).then(
      (take) => {
        if ('at' in take) fail(take.message);
        else if (!isOver) onTaken({ project, footage: take.relPath });
      },
      (failure: unknown) => fail(failureSentence(failure)),
    );
    return () => {
      isOver = true;
    };
  }, [coming, onTaken, project]);

  return (
    <div data-phone-take={'code' in phase ? phase.code : undefined} className="grid justify-items-center gap-3">
      {phase.at === 'failed' && (
        <p role="alert" className="text-failed">
          {phase.message}
        </p>
      )}
      {phase.at === 'asking' && <p className="animate-late py-10 text-ink-2">Asking for a code…</p>}
      {phase.at === 'coming' && <p className="py-10 text-ink-2">Your recording is on its way…</p>}
      {phase.at === 'waiting' && (
        <>
          <svg
            role="img"
            aria-label="Code for your phone"
            viewBox={`-3 -3 ${phase.size + 6} ${phase.size + 6}`}
            // Phones read dark signs on light ground alone.
            className="size-48 rounded-[8px] bg-white text-black"
            shapeRendering="crispEdges"
          >
            <path d={phase.path} fill="currentColor" />
          </svg>
          <p className="text-center text-read text-ink-2">
            Point your phone’s camera at it, and record yourself there.
          </p>
        </>
      )}
      <div className="flex gap-2">
        {phase.at === 'failed' && phase.code !== undefined && (
          <Button kind="solid" size="home" onClick={() => setPhase({ at: 'coming', code: phase.code! })}>
            Fetch it again
          </Button>
        )}
        <Button size="home" onClick={onCancel}>
          Back
        </Button>
      </div>
    </div>
  );
}
