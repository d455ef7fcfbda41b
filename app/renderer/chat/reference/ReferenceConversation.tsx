/*
 * Shows the talk that comes before a film modelled on a reference video: the request, the brand,
 * the questions the video raises, then the start. `useReferenceStep` tells which card is due, and
 * the state lives in a store found by project path, so the cards hand results on by writing there.
 * On the asks step the video's facts are read and turned into `planned`, `PlacedQuestion` gathers
 * the answers, and `ReferenceStart` begins the run. Leaving puts the words back into the composer
 * and empties the store.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { LiveDiamond } from '@vantora/kit/marks/LiveDiamond.tsx';
import { useReducedMotion } from '@vantora/kit/surfaces/useReducedMotion.ts';
import type { QuestionItem } from '@vantora/studio-contracts/runs/question.ts';
import { kindOf } from '@vantora/studio-contracts/media/mediaKinds.ts';
import type { Span } from '@vantora/studio-contracts/units.ts';
import { useEffect, useRef, useState, type ComponentProps } from 'react';
import { useStore } from 'zustand';
import { putBack } from '../../composer/draft/draftStore.ts';
import { focusComposer } from '../../composer/draft/inlineComposer.ts';
import { neighbour } from '../../composer/neighbours.ts';
import { PromptText } from '../../composer/prompt/PromptText.tsx';
import { withTokens, writePillToken } from '../../composer/references/promptReference.ts';
import { previewRange } from '../../player/rangePreview.ts';
import { useFilm } from '../../studio/FilmContext.ts';
import { DockCard } from '../dock/DockCard.tsx';
import { QuestionStep } from '../questions/QuestionStep.tsx';
import { useQuestionForm } from '../questions/useQuestionForm.ts';
import { useChatPlace } from '../../composer/prompt/ReplyContext.ts';
import { planQuestions, readVideoFacts } from './planQuestions.ts';
import {
  keepStartAnswers,
  referenceOf,
  takeWordsWith,
  useReferenceStep,
} from '../../composer/references/referenceState.ts';
import { referenceVideoLimitNote, settledWords, startReferenceVideoRun } from './startReferenceRun.ts';

const bubble =
  'ml-auto w-fit max-w-[84%] rounded-[13px] rounded-br-[4px] bg-chosen px-3 py-2 break-words whitespace-pre-wrap';

/** Before any agent begins a film that follows a reference video, Zibbo asks whose it is and what the video leaves open. */
export function ReferenceConversation() {
  const { fileAddress, project } = useChatPlace();
  const { path } = project;
  const store = referenceOf(path);
  const state = useStore(store);
  const [picking, setPicking] = useState(false);
  const { answers, brand, brandBuilding, failure, files = [], planned, video, words = '' } = state;
  const step = useReferenceStep(project);
  const said = Object.values(answers ?? {}).flat();
  /** Else everything was settled before there was a project. */
  const isAsked = step !== 'brand' && (planned !== undefined || !answers);

  // Set just on the asks step before there are questions. Once `planned` is stored it is undefined
  // again, so the effect doesn't repeat the reading.
  const unread = step === 'asks' && !planned && video ? fileAddress(video.path) : undefined;
  useEffect(() => {
    if (unread) void readVideoFacts(unread).then((facts) => store.setState({ planned: planQuestions(facts) }));
  }, [store, unread]);

  // From its start on, the run's own card shows the request.
  if (!video || !step) return null;
  const named = [
    { path: video.path, name: video.label },
    ...files.map((file) => ({ path: file, name: file.split('/').at(-1)! })),
  ];
  const request = withTokens(
    words,
    named.map((file) => writePillToken({ t: 'file', kind: kindOf(file.path), ...file })),
  );
  // Without a brand kit neighbour the card offers to go on with `brand: null`, which is shown as
  // No brand.
  const kits = neighbour('brandKits');

  // While `picking` is set, the brand and start cards are taken away. `ReferenceStart` therefore
  // mounts afresh afterwards, and its check runs again with the new brand.
  async function changeBrand() {
    setPicking(true);
    // A failed choice gives null, and brand and failure then stay as they were.
    const kit = await kits!.choose(path).catch(() => null);
    setPicking(false);
    if (kit) store.setState({ brand: { id: kit.id, name: kit.name }, failure: null });
  }
  function leave() {
    const { said, setup } = settledWords(state);
    // Request, setup and answers are joined by blank lines, with empty parts left out.
    putBack(path, { words: [request, setup, said].filter(Boolean).join('\n\n'), rows: [] });
    focusComposer();
    // `true` replaces the state instead of merging. With `video` gone, this component renders
    // nothing.
    store.setState({}, true);
  }

  return (
    <div data-reference-conversation className="flex flex-col gap-3 px-1.5 pb-2 text-read">
      <p className={bubble}>
        <PromptText text={request} />
      </p>
      {isAsked && <p>Whose video is this going to be? Your brand is the one thing I need.</p>}
      {isAsked && <p className={bubble}>{brand?.name ?? 'No brand'}</p>}
      {isAsked && !planned && (
        <p role="status">
          {brand && 'Got your brand. '}I&apos;ll watch the video, then ask a few things right where they happen in it.
          Anything I don&apos;t ask, I&apos;ll decide.
        </p>
      )}
      {brandBuilding && (
        <p role="status" data-brand-building className="flex items-center gap-2 text-ink-2">
          <LiveDiamond beats />
          Making your brand kit…
        </p>
      )}
      {said.length > 0 && <p className={bubble}>{said.join('\n')}</p>}
      {step === 'brand' && !picking && (
        <ZibboCard data-reference-brand data-reference-step="brand">
          <h3 className="font-strong">Whose video is this going to be?</h3>
          <p className="text-ink-2">
            Your brand is the one thing I need. Then I&apos;ll watch the video and ask only what it leaves open.
          </p>
          <div className="flex flex-wrap gap-1">
            <Button
              autoFocus
              kind="solid"
              onClick={() => (kits ? void changeBrand() : store.setState({ brand: null }))}
            >
              {kits ? 'Choose or create a brand kit' : 'Go on without a brand'}
            </Button>
            <Button onClick={leave}>Just chat instead</Button>
          </div>
        </ZibboCard>
      )}
      {step === 'asks' && planned && <PlacedQuestion items={planned} />}
      {step === 'start' && !picking && <ReferenceStart key={brand?.id} />}
      {failure && (
        <p className="flex gap-3 text-tool">
          {kits && <TextButton onClick={() => void changeBrand()}>Change brand</TextButton>}
          <TextButton onClick={leave}>Just chat instead</TextButton>
        </p>
      )}
    </div>
  );
}

/**
 * `className` comes after the spread, so one from the caller is overridden, while `aria-label` can
 * be replaced.
 */
function ZibboCard({ children, ...rest }: ComponentProps<typeof DockCard>) {
  return (
    <DockCard aria-label="Zibbo" {...rest} className="-mx-1.5 mb-0!">
      <span className="-mb-1 text-tool text-ink-3">Zibbo</span>
      {children}
    </DockCard>
  );
}

function PlacedQuestion({ items }: { items: QuestionItem[] }) {
  const { path, player } = useFilm();
  const calm = useReducedMotion();
  // Progress is kept under this key outside the component, so a remount goes on at the same item.
  // Returning true makes the form forget that progress, so the answers have to be stored first.
  const form = useQuestionForm(`reference:${path}`, items, async (answers) => {
    keepStartAnswers(path, answers);
    return true;
  });
  // The listener below is set once per path, while `onPick` changes with each item. Without the
  // ref, words would go to the item shown when it was set.
  const pick = useRef(form?.onPick);
  useEffect(() => {
    pick.current = form?.onPick;
  });
  useEffect(() => takeWordsWith(path, (words) => pick.current?.([words])), [path]);

  // An item without a place leaves start and end undefined, and nothing is previewed.
  const { end, kind = 'video', start } = (form?.item.place ?? {}) as Partial<Span> & { kind?: string };
  const asked = form?.item.question;
  useEffect(() => {
    // Compared with undefined because 0 is a valid start.
    if (start === undefined || end === undefined) return;
    return previewRange(player, { start, end }, { keepPaused: calm, about: asked ?? 'Question from Zibbo' });
  }, [asked, calm, end, player, start]);

  // The key gives each item a fresh `QuestionStep`. `isBegun` is forced to true, so the first
  // question counts as begun too; the form itself reports that only once a second item was reached
  // or an answer was sent.
  return (
    form && (
      <DockCard
        aria-label="Question from Zibbo"
        data-reference-ask
        data-reference-ask-place={kind}
        className="-mx-1.5 mb-0!"
      >
        <QuestionStep key={form.step.at} form={{ ...form, isBegun: true }} />
      </DockCard>
    )
  );
}

function ReferenceStart() {
  const { project } = useChatPlace();
  const { carried, failure } = useStore(referenceOf(project.path));
  const [note, setNote] = useState<string | null>(null);

  useEffect(() => {
    // After a failure the start waits for the button; otherwise a remount would repeat the failing
    // run.
    if (failure) return;
    let isOver = false;
    // There are three ways on: a limit sentence is shown and waits for Start anyway, `carried`
    // waits for Start, and otherwise the run begins by itself.
    void referenceVideoLimitNote().then((sentence) => {
      if (isOver) return;
      if (sentence) setNote(sentence);
      else if (!carried) void startReferenceVideoRun(project);
    });
    // Keeps a check that ends after the unmount from starting a run.
    return () => {
      isOver = true;
    };
    // eslint-disable-next-line react-hooks/exhaustive-deps -- once for each brand
  }, []);

  // Without these there is nothing to confirm: the check is still going, or the run begins by
  // itself.
  if (!failure && !carried && !note) return null;
  return (
    <ZibboCard data-reference-start-failed={failure ? '' : undefined}>
      <p role={failure ? 'alert' : undefined} className={failure ? 'text-failed' : ''}>
        {failure ? `I could not start. ${failure}` : (note ?? 'I have all I need.')}
      </p>
      <Button autoFocus kind="solid" className="self-start" onClick={() => void startReferenceVideoRun(project)}>
        {failure ? 'Try again' : note ? 'Start anyway' : 'Start'}
      </Button>
    </ZibboCard>
  );
}
