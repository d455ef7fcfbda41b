/*
 * The start screen for a new brand kit, which is made from a typed website or from a PDF, with a
 * way into chat where the caller offers one. The typed text drives everything: isSite decides
 * whether it can be sent, and useTypedSite derives from it the site that the mark and the example
 * rail show. Submitting starts the launch motion first and creates the kit during it, so a failure
 * has to take the motion back. Progress and errors come from the kit store, not from local state.
 */
import { classNames } from '@vantora/kit/classNames.ts';
import { Button } from '@vantora/kit/controls/Button.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { Spinner } from '@vantora/kit/marks/Spinner.tsx';
import { useReducedMotion } from '@vantora/kit/surfaces/useReducedMotion.ts';
import { useEffect, useRef, useState } from 'react';
import { fillKitWithAgent } from '../fillKit.ts';
import { choosesFiles } from '../kitEdits.ts';
import { isSite } from '../kitRecord.ts';
import { createKitFromPdf, createKitFromSite, useKits } from '../kitStore.ts';
import { CloseKit } from '../page/KitActions.tsx';
import { WITHOUT_SITE, type StartInChat } from '../page/ReviewLead.tsx';
import { ExampleRail } from './ExampleRail.tsx';
import { IdlePieces } from './IdlePieces.tsx';
import { startIdleLoop } from './idleLoop.ts';
import { launchStartField } from './launchStartField.ts';
import { SiteMark } from './SiteMark.tsx';
import { useTypedSite } from './useTypedSite.ts';

/** Where a kit begins: with a website, as a rule. */
export function BrandKitCreation({ onStartInChat }: { onStartInChat: StartInChat }) {
  const { busy, error } = useKits();
  // Passed to both the idle loop and the launch, so each can heed the wish for less motion.
  const still = useReducedMotion();
  const screen = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLFormElement>(null);
  const [text, setText] = useState('');
  // Set when something that is not a site is submitted and cleared by the next change to the text,
  // so the hint does not outlast its cause.
  const [isHinted, setHinted] = useState(false);
  const site = useTypedSite(text);
  // The effect runs after the first render, when the ref is already set. What startIdleLoop
  // returns goes back to React as the cleanup, which runs before the loop is started again for a
  // changed motion setting and when the screen closes.
  useEffect(() => startIdleLoop(screen.current!, still), [still]);

  async function start() {
    // The submit button is not disabled while a kit is being made, and Enter submits too, so a
    // second start is stopped here.
    if (busy) return;
    // The button only looks switched off for a text that is no site. Pressing it still lands here
    // and brings up the hint.
    if (!isSite(text)) return setHinted(true);
    // Started before the wait, so that the motion covers the time the kit takes. Both refs belong
    // to elements that are on screen whenever the form can be submitted.
    const launch = launchStartField(field.current!, screen.current!, still);
    // It comes back with the reason when the site cannot be taken.
    if (!(await createKitFromSite(text))) {
      // Cancelling each part undoes the launch, so the field can be used again; after a success
      // the parts are left alone.
      for (const part of launch) part.cancel();
      // The screen may be gone by the time the answer comes, hence the optional steps. Focus
      // returns to the input so that the address can be corrected at once.
      field.current?.querySelector('input')?.focus();
    }
  }
  async function startFromPdf() {
    // Without a kit in the answer nothing more happens. With one, the agent is started on it by
    // its id and name, a step that the website path does not take here.
    const made = await createKitFromPdf();
    if (made) await fillKitWithAgent(made.id, made.name);
  }

  return (
    <div className="flex min-h-0 flex-1 flex-col">
      <header className="drag-region clear-of-buttons-right flex h-[92px] flex-none items-center gap-3 low:h-16">
        <Icon name="link" size={18} className="flex-none text-ink-2" />
        <div className="min-w-0 flex-1">
          <h1 className="cut-wide text-title">New brand kit</h1>
          <p className="text-read text-ink-2">From a website or a PDF</p>
        </div>
        <span className="no-drag">
          <CloseKit />
        </span>
      </header>
      <div
        ref={screen}
        data-start-screen
        className="relative isolate flex min-h-0 flex-1 flex-col items-center justify-center gap-5 overflow-clip pb-6"
      >
        <IdlePieces />
        <div data-start-fade className="z-(--layer-sticky) max-w-[520px] text-center">
          <h2 className="cut-wide text-hero text-balance">Every video Zibbo makes, in your brand.</h2>
          <p className="mt-1 text-body text-ink-2">Paste your website. Zibbo finds your colors, fonts and logo.</p>
        </div>
        <form
          ref={field}
          data-start-field
          className="z-(--layer-sticky) flex h-[52px] w-full max-w-[440px] flex-none items-center gap-2.5 rounded-panel bg-raised pr-2 pl-3 shadow-sheet focus-within:outline-2 focus-within:outline-focus"
          onSubmit={(event) => {
            // Without this the browser would submit the form itself and load the page anew.
            event.preventDefault();
            void start();
          }}
        >
          <SiteMark site={site} />
          <input
            autoFocus
            aria-label="Your website"
            aria-describedby="kit-start-note"
            placeholder="example.com"
            inputMode="url"
            autoCapitalize="none"
            autoComplete="off"
            spellCheck={false}
            value={text}
            onChange={({ currentTarget }) => {
              setText(currentTarget.value);
              setHinted(false);
            }}
            className="h-full min-w-0 flex-1 bg-transparent text-prompt outline-none placeholder:text-ink-3"
          />
          <button
            type="submit"
            data-start-go
            aria-label="Make the kit"
            className={classNames(
              'grid size-9 flex-none place-items-center rounded-full transition-colors',
              isSite(text) ? 'bg-accent text-on-accent hover:bg-accent-hover' : 'bg-chosen text-ink-off',
            )}
          >
            {busy ? <Spinner /> : <Icon name="arrowRight" size={17} />}
          </button>
        </form>
        <div id="kit-start-note" data-start-note className="z-(--layer-sticky) -mt-3 min-h-5 text-center text-read">
          <p aria-live="polite" className="text-ink-2">
            {isHinted && 'Paste your website to start.'}
          </p>
          {error && (
            <p role="alert" className="max-w-[440px] text-failed">
              {error}
            </p>
          )}
        </div>
        <div data-start-fade className="z-(--layer-sticky) grid justify-items-center gap-2 text-read text-ink-2">
          {choosesFiles() && (
            <Button
              kind="line"
              size="home"
              disabled={busy}
              icon={<Icon name="file" />}
              onClick={() => void startFromPdf()}
            >
              Use a PDF
            </Button>
          )}
          {onStartInChat && (
            <p>
              No website? Bring your logo, fonts, colors and files.{' '}
              <TextButton onClick={() => onStartInChat(WITHOUT_SITE)}>Start in chat</TextButton>
            </p>
          )}
        </div>
        <ExampleRail site={site} />
      </div>
    </div>
  );
}
