/*
 * Offers a tool beside the composer once the person rests on words that the tool's pattern
 * matches. The words start a timer, its end marks them as paused, and the offer shows while they
 * stay the same. Accepting goes through use, which starts the tool in its own way; declining
 * remembers the words in a map outside the component, so it outlasts a remount. Once the podcast
 * tool is held, a different offer takes over and asks for recordings until one is there.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useEffect, useRef, useState, type ReactNode } from 'react';
import { useFlag } from '../../frame/flags.ts';
import { track } from '../../frame/reports.ts';
import { neighbour } from '../neighbours.ts';
import type { Prompt } from '../prompt/usePrompt.tsx';
import { referencesIn, typedWords } from '../references/promptReference.ts';
import { isRemix } from '../slots/remixClosing.ts';
import { abilityToken, heldIds, type Tool } from '../tools/composerTools.ts';
import { startReferenceVideo } from '../tools/referenceVideoStart.ts';
import { heldVideo } from './recipeAsk.ts';

/**
 * Counted from the last change of the words, as each change clears the timer and starts another.
 */
const pauseMs = 900;
/** For each tool, the words at which the person has declined it: it is not proposed for them again. */
const declined = new Map<string, string>();

const report = (tool: string, action: 'shown' | 'used' | 'sent' | 'declined') =>
  track(`workflow_nudge:${tool}:${action}`);

/** When the person pauses over words that a tool serves better, it is offered beside them. */
export function WorkflowNudge({ onSend, prompt }: { prompt: Prompt; onSend: () => void }) {
  const { addFiles, focus, menuOpen, stack, tools, words: message } = prompt;
  const words = typedWords(message);
  // The words at which the timer last ran out. One more letter makes them differ from the current
  // ones, which hides the offer at once without a reset.
  const [paused, setPaused] = useState('');
  // The stack as it was before an offer was accepted, so that leaving the podcast can put it back.
  // Nothing drawn depends on it, hence a ref.
  const toolsBefore = useRef<readonly string[]>(undefined);
  const isOn = useFlag('desktop-workflow-nudge');
  const held = heldIds(stack.tokens);
  const recordings = referencesIn(message).filter((one) => 'kind' in one && /^(?:video|audio)$/.test(one.kind)).length;
  const video = heldVideo(message);
  // One video is what a tool would work on. With more, the person has brought a whole session and knows what they want.
  const isSought = isOn && !menuOpen && recordings === (video ? 1 : 0) && held.length === 0 && !isRemix(message);
  // The first tool that fits wins. One that was declined at these very words is passed over, so a
  // later tool may still be offered for them.
  const asked = tools.all.find(({ id, nudge, why }) => !why && nudge?.asked.test(words) && declined.get(id) !== words);
  const tool = isSought && paused === words ? asked : undefined;

  const isAsked = asked !== undefined;
  useEffect(() => {
    // Words that ask for nothing need no clock, and no second drawing.
    const timer = isAsked ? setTimeout(setPaused, pauseMs, words) : undefined;
    // Without a timer this clears undefined, which does nothing.
    return () => clearTimeout(timer);
  }, [isAsked, words]);
  const shownId = tool?.id;
  // Tied to the id, so typing or redrawing under the same offer does not count it as shown again.
  useEffect(() => (shownId ? report(shownId, 'shown') : undefined), [shownId]);

  async function use(wanted: Tool) {
    report(wanted.id, 'used');
    toolsBefore.current = stack.tokens;
    if (wanted.id === 'podcast') {
      // The podcast takes the storyboard's place; other tokens stay. This relies on held and the
      // stack's tokens having the same order.
      stack.set([...stack.tokens.filter((_, place) => held[place] !== 'storyboard'), abilityToken(wanted)]);
      focus();
    } else if (wanted.id === 'omni-reference' && neighbour('referenceVideos')) {
      // The first address in the words becomes the link; without one the flow starts with an empty
      // link.
      void startReferenceVideo({ link: /https?:\/\/\S+/.exec(words)?.[0] ?? '' }, 'home_paste');
    } else if (!(wanted.id === 'edit-footage' && video && (await neighbour('footage')?.start(video)))) {
      // Also the way for footage when there is no video, no such neighbour, or its start gives no
      // truthy answer.
      return tools.pick(wanted, 'nudge');
    }
    // Reached only where tools.pick was not used: podcast, reference video, or footage that did
    // start.
    track(`ability_picked:${wanted.id}:nudge`);
  }

  // Stands before the check for a tool, since a held tool makes isSought false and there would be
  // none. This offer therefore depends neither on the flag nor on a pause.
  if (held.includes('podcast')) {
    if (recordings > 0) return null;
    const recipes = neighbour('recipes');
    const leave = () => {
      // Set before the token goes: with nothing held, the same words would otherwise bring the
      // podcast offer straight back.
      declined.set('podcast', words);
      report('podcast', 'declined');
      // Brings back a storyboard that use had removed. If the podcast was not taken from this
      // offer, there is no earlier stack and only its token goes.
      stack.set(toolsBefore.current ?? stack.tokens.filter((_, place) => held[place] !== 'podcast'));
      focus();
    };
    return (
      <Offer
        id="podcast-files"
        icon="microphone"
        title="Add the episode’s files"
        line="One recording for each camera or microphone."
      >
        {recipes?.isAvailable('podcast', null) ? (
          <Button
            size="tool"
            kind="line"
            onClick={() => recipes.open(null, { recipe: 'podcast', words, video: undefined, draft: message })}
          >
            Choose their folder
          </Button>
        ) : (
          <Button size="tool" kind="line" onClick={addFiles}>
            Add files
          </Button>
        )}
        <Button size="tool" onClick={leave}>
          It’s not a podcast
        </Button>
      </Offer>
    );
  }
  if (!tool) return null;
  // The tool was found by its nudge's pattern, so the nudge is there.
  const { line, title, use: useWords } = tool.nudge!;
  return (
    <Offer id={tool.id} icon={tool.icon} title={title} line={line}>
      <Button size="tool" kind="line" data-nudge-use onClick={() => void use(tool)}>
        {useWords}
      </Button>
      <Button
        size="tool"
        data-nudge-send
        onClick={() => {
          // Sending counts as declining: should the same words come back into the box, this tool
          // is not offered for them again.
          declined.set(tool.id, words);
          report(tool.id, 'sent');
          setPaused('');
          onSend();
        }}
      >
        Just send it
      </Button>
    </Offer>
  );
}

interface OfferProps {
  id: string;
  icon: Tool['icon'];
  title: string;
  line: string;
  children: ReactNode;
}

/**
 * The frame that both offers share. Its status role lets screen readers announce the title and
 * line without moving the focus.
 */
function Offer({ children, icon, id, line, title }: OfferProps) {
  return (
    <section aria-label={title} data-workflow-nudge={id} className="flex flex-none gap-2 px-1.5 py-2 text-tool">
      <Icon name={icon} size={15} className="mt-px flex-none text-ink-2" />
      <div className="flex min-w-0 flex-1 flex-wrap items-center justify-between gap-x-3 gap-y-1.5">
        <p role="status">
          <b className="block font-strong">{title}</b>
          <span className="text-ink-2">{line}</span>
        </p>
        <div className="flex gap-1">{children}</div>
      </div>
    </section>
  );
}
