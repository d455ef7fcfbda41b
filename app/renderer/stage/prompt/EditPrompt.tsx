/*
 * Shows the box in which the person tells the agent what to change about the chosen things, and
 * sends it. The words live in the project's draft store under a name made from the choice, not in
 * the component, so they outlast the box. The boxes of the things on the picture decide where it
 * stands and whether it may stay. A typed instruction and a suggestion take the same way out
 * through `send`, which closes the box only once the request has gone.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { DropdownMenu } from '@vantora/kit/popups/DropdownMenu.tsx';
import { MenuSeparator } from '@vantora/kit/popups/MenuSeparator.tsx';
import type { DomEditSelection } from '@vantora/studio-contracts/edits/selection.ts';
import type { Points } from '@vantora/studio-contracts/stage/stageMark.ts';
import type { Box, Folder } from '@vantora/studio-contracts/units.ts';
import { useEffect, useMemo, useRef, useState } from 'react';
import { useStore } from 'zustand';
import { engineInUse, useAgentChoice } from '../../composer/agents/agentChoice.ts';
import { AgentOptions, LookAgainItem } from '../../composer/agents/AgentOptions.tsx';
import { SendCancelled } from '../../composer/connect/connectAgent.ts';
import { hasWords } from '../../composer/references/wordsAndTools.ts';
import { SmallComposer } from '../../composer/SmallComposer.tsx';
import { chosenThing, letGoOf, thingsOf, type ChosenThing } from '../../composer/staged/chosenThing.ts';
import { failureSentence } from '../../frame/reports.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { useStudio } from '../../studio/store/studioStore.ts';
import { boundsOf } from '../turnedBox.ts';
import { useCutOut } from '../useCutOut.ts';
import { useThingBoxes } from '../useThingBoxes.ts';
import { BesideBox } from './BesideBox.tsx';
import {
  promptDraftsOf,
  closePrompt,
  keepPromptDraft,
  leaveToAgent,
  sendPrompt,
  useStagePrompt,
  type Arrow,
} from './stagePrompt.ts';
import { suggestionsFor } from './suggestions.ts';

/** A film that is loaded anew shows nothing for a moment. Milliseconds. */
const GONE = 600;

/** What is begun about several things waits under one name, whichever they are. */
const draftNameOf = (thing: ChosenThing) => ('selector' in thing ? thing.selector : 'several');

interface EditPromptProps {
  thing: ChosenThing;
  scale: number;
  /** Says already where it should go. */
  arrow: Arrow | undefined;
}

/** Two words to the agent about what is chosen, beside it. Enter sends them. */
export function EditPrompt({ arrow, scale, thing }: EditPromptProps) {
  const { path: project } = useFilm();
  const items = thingsOf(thing);
  const boxes = useThingBoxes(items.map(({ selector }) => selector));
  // BesideBox wants the same list as long as nothing moves, hence the memo. An arrow from (0, 0)
  // to (100, 50) adds small boxes at (0, 0), (20, 10), (40, 20) and so on up to its tip.
  const things = useMemo(() => [...Object.values(boxes), ...placesAlong(arrow)], [arrow, boxes]);
  const foot = useMemo(() => footOf(things), [things]);
  // One visible thing is enough to keep the prompt open.
  const isSeen = Object.keys(boxes).length > 0;
  const wasSeen = useRef(false);
  useEffect(() => {
    // Before the first box has been measured nothing is seen either, and that must not start the
    // timer. Only a thing that was seen once can be gone.
    if (isSeen || !wasSeen.current) {
      wasSeen.current ||= isSeen;
      return;
    }
    // The film has gone on to where it is not. What was begun is kept.
    const timer = setTimeout(closePrompt, GONE);
    // A thing that comes back within the 600 milliseconds cancels the closing.
    return () => clearTimeout(timer);
  }, [isSeen]);
  const selection = useStudio((studio) => studio.stageSelection);
  // A pin belongs to the selection it was set on. Once another handle is selected it is ignored,
  // though it may still be in the store.
  const pin = useStagePrompt((state) => (state.pin && state.pin.of === selection?.handle ? state.pin.at : undefined));
  // This name is also the key of the composer below: going from three things to two keeps the
  // field, as both are called 'several', while going from two to one mounts a new one.
  const about = draftNameOf(thing);
  const words = useStore(promptDraftsOf(project), ({ texts }) => texts.find(([one]) => one === about)?.[1] ?? '');
  // The `error` key is present only after a failure, and the alert below is drawn by asking for
  // the key.
  const [state, setState] = useState<{ at: 'writing'; error?: string } | { at: 'sending' }>({ at: 'writing' });
  const isSeveral = items.length > 1;

  // Takes one thing out of a choice of several and carries the words over to what remains.
  function letGo(selector: string) {
    letGoOf(selector);
    // Read straight from the store, since `thing` still is the choice from before the removal.
    const left = chosenThing(useStudio.getState());
    if (!left) return;
    // Empty the old name first, then write the new one. From three things to two both names are
    // 'several', and the other order would wipe the words just saved.
    keepPromptDraft(project, about, '');
    keepPromptDraft(project, draftNameOf(left), words);
  }

  // `said` is either the draft or the sentence of a suggestion. `leave` is called only after a
  // request has gone out.
  async function send(said: string, leave: () => void) {
    setState({ at: 'sending' });
    try {
      // An arrow outranks a pin and gives two points, start and tip. A pin counts only for a
      // single thing, as it could not say which of several it means. Without points no mark is
      // sent.
      const points = arrow ? [arrow.from, arrow.to] : pin && !isSeveral ? [pin] : [];
      const isSent = await sendPrompt({
        project,
        thing,
        words: said,
        mark: points.length > 0 ? { kind: arrow ? 'arrow' : 'pin', points } : undefined,
        instruction: arrow && `Move ${thing.label} to where the arrow points`,
      });
      setState({ at: 'writing' });
      // Nothing went out, so the box stays open with its words and shows no error.
      if (!isSent) return;
      // A suggestion sends its own sentence, so the draft is emptied only if it is what was sent.
      if (said === words) keepPromptDraft(project, about, '');
      useStagePrompt.setState({ pin: null });
      closePrompt();
      leave();
    } catch (failure) {
      // A cancelled sending is no failure: the box goes back to writing without a message. The
      // draft is untouched in both cases, so the person can send again.
      setState({ at: 'writing', ...(!(failure instanceof SendCancelled) && { error: failureSentence(failure) }) });
    }
  }

  function close() {
    // Several things were chosen for these words.
    if (isSeveral) leaveToAgent();
    else closePrompt();
  }

  return (
    <>
      {isSeveral &&
        items.map(
          ({ selector }, place) =>
            boxes[selector] && (
              <b
                key={selector}
                data-multi-outline={place + 1}
                className="figures absolute grid size-[18px] -translate-1/2 place-items-center rounded-full bg-accent text-micro leading-none font-title text-on-accent shadow-pop"
                style={{ left: boxes[selector].x * scale, top: boxes[selector].y * scale }}
              >
                {place + 1}
              </b>
            ),
        )}
      <BesideBox
        label={`Prompt to edit ${thing.label}`}
        scale={scale}
        things={things}
        point={arrow ? arrow.to : (pin ?? foot)}
        onClose={close}
        head={
          <>
            <ul aria-label="Picks" data-composer-picks className="flex min-w-0 flex-1 flex-wrap gap-x-1.5">
              {items.map(({ label, selector }, place) => (
                <li key={selector} className="flex h-tool min-w-0 items-center text-ink-2">
                  {isSeveral && <b className="figures mr-1 flex-none text-ink">{place + 1}</b>}
                  <span title={label} className="truncate">
                    {label}
                  </span>
                  {isSeveral && (
                    <IconButton size="tool" label={`Remove ${label}`} hint={false} onClick={() => letGo(selector)}>
                      <Icon name="close" size={11} />
                    </IconButton>
                  )}
                </li>
              ))}
            </ul>
            <AgentMenu project={project} />
          </>
        }
      >
        {(leave) => (
          <SmallComposer
            key={about}
            autoFocus
            label={`Instruction for ${thing.label}`}
            placeholder={arrow ? 'Add a note for Zibbo (optional)' : 'Describe a change'}
            value={words}
            onChange={(next) => {
              keepPromptDraft(project, about, next);
              // Typing takes an old error away. While a request is being sent there is no `error`
              // key, so the sending state stays as it is.
              if ('error' in state) setState({ at: 'writing' });
            }}
            onKeyDown={(event) => {
              if (event.key !== 'Escape') return false;
              event.stopPropagation();
              // The prompt closes before the focus goes back, as `leave` waits for the next
              // animation frame to look for its target.
              close();
              leave();
              return true;
            }}
            action="Send"
            canSend={hasWords(words) || arrow !== undefined}
            busy={state.at === 'sending'}
            onSend={() => void send(words, leave)}
          >
            {arrow && <p className="px-1.5 pb-1 text-ink-2">Moves it to where the arrow points</p>}
            {!arrow && !isSeveral && selection && words === '' && (
              <div className="flex flex-wrap gap-1 px-1 pb-1.5">
                <CutOutButton selection={selection} at={pin} />
                {suggestionsFor(selection).map(({ label, sentence }) => (
                  <button
                    key={label}
                    type="button"
                    data-composer-quick
                    title={sentence}
                    disabled={state.at === 'sending'}
                    onClick={() => void send(sentence, leave)}
                    className={quick}
                  >
                    {label}
                  </button>
                ))}
              </div>
            )}
            {'error' in state && (
              <p role="alert" className="px-1.5 pb-1.5 text-failed">
                {state.error}
              </p>
            )}
          </SmallComposer>
        )}
      </BesideBox>
    </>
  );
}

const quick =
  'h-tool rounded-pill border border-line px-2.5 text-ink-2 transition-colors hover:bg-hover hover:text-ink active:bg-press';

/** What needs no agent. */
function CutOutButton({ at, selection }: { at: Points[number] | undefined; selection: DomEditSelection }) {
  const { edits } = useFilm();
  const cutOut = useCutOut(selection);
  // The film's own reason comes first, and the selection's counts only where there is none. Either
  // one hides the button rather than greying it out.
  if (!cutOut || (edits.timelineBlockReason() ?? selection.capabilities.reasonIfDisabled) !== undefined) return null;
  return (
    <button
      type="button"
      data-composer-action
      title="Mark it on this frame; what is around it goes"
      onClick={() => {
        // The prompt makes way before the marking begins. `at` was taken at render, so closing
        // cannot change the point handed on; without a pin the cut-out gets null.
        closePrompt();
        cutOut(at ? { x: at[0], y: at[1] } : null);
      }}
      className={quick}
    >
      Cut out…
    </button>
  );
}

/** An arrow is no box: what lies beside it may be covered. */
const placesAlong = (arrow: Arrow | undefined): Box[] =>
  arrow
    ? [0, 0.2, 0.4, 0.6, 0.8, 1].map((share) => ({
        x: arrow.from[0] + (arrow.to[0] - arrow.from[0]) * share,
        y: arrow.from[1] + (arrow.to[1] - arrow.from[1]) * share,
        width: 1,
        height: 1,
      }))
    : [];

/** The middle of their lower edge. */
function footOf(things: readonly Box[]): Points[number] | undefined {
  // Bounds at x 10, y 20, 100 wide and 40 high give [60, 60]. Without things there are no bounds,
  // and BesideBox gets no point.
  const bounds = boundsOf(things);
  return bounds ? [bounds.x + bounds.width / 2, bounds.y + bounds.height] : undefined;
}

/**
 * Shows which agent is in use for this project and lets the person pick another. With none in use
 * there is no button.
 */
function AgentMenu({ project }: { project: Folder }) {
  const engine = useAgentChoice((choice) => engineInUse(choice, project));
  if (!engine) return null;
  return (
    <DropdownMenu
      align="end"
      aria-label="Agent"
      trigger={
        <IconButton size="tool" label={`Agent: ${engine.label}`}>
          <Icon name="terminal" size={14} />
        </IconButton>
      }
    >
      <AgentOptions project={project} />
      <MenuSeparator />
      <LookAgainItem />
    </DropdownMenu>
  );
}
