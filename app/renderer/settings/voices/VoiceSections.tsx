/*
 * Shows the voice list in two sections, the person's own voices and those offered to everybody,
 * split by whether the type is private. Both read the same VoiceList and ask it for more pages or
 * a fresh reading. A refusal that came with the list is told in just one section, chosen by
 * isOfMakers. OwnVoices can also open the dialog for speaking, while MakersVoices adds a search
 * and reveals its rows step by step.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { FoldButton } from '@vantora/kit/controls/FoldButton.tsx';
import { SearchField } from '@vantora/kit/controls/SearchField.tsx';
import { EmptyPlace } from '@vantora/kit/pieces/EmptyPlace.tsx';
import { useState } from 'react';
import type { Voice } from '@vantora/studio-contracts/bridge/areas/voices.ts';
import { useFlag } from '../../frame/flags.ts';
import { openKeyAsk } from '../../frame/keyAsk.ts';
import { useProject } from '../../frame/project/projectSession.ts';
import { useTurnedPages, voiceMatcher } from '../../making/useTurnedPages.ts';
import type { VoiceList } from '../../making/useVoices.ts';
import { SpeakDialog } from './SpeakDialog.tsx';
import { VoiceRows } from './VoiceRows.tsx';

/** Made after recordings of the person. */
export function OwnVoices({ list }: { list: VoiceList }) {
  const { known, more } = list;
  const project = useProject();
  const [speaking, setSpeaking] = useState<Voice>();
  // The flag is read first so that its hook runs on every render, with or without a project.
  const canSpeak = useFlag('desktop-voice-mirror') && project !== null;
  // Must stay below the hooks, which have to run in the same order on every render.
  if (!known) return <p className="animate-late py-3 text-ink-2">Reading your voices…</p>;
  const { next, voices } = known;
  // What the others' list lacks is told there.
  const refusal = isOfMakers(known.refusal) ? undefined : known.refusal;
  const own = voices.filter(({ type }) => type === 'private');
  // It may end after its dialog was closed, and another one opened.
  const closeSpeaking = () => setSpeaking((now) => (now === speaking ? undefined : now));
  return (
    <div data-voices="own">
      {own.length > 0 && <VoiceRows label="Your voices" voices={own} onSpeak={canSpeak ? setSpeaking : undefined} />}
      {speaking && project && <SpeakDialog voice={speaking} project={project} onClose={closeSpeaking} />}
      {own.length === 0 && !refusal && (
        <EmptyPlace title="No voices yet">Read aloud for half a minute, and your films can speak as you do.</EmptyPlace>
      )}
      {next.private && <ShowMore onClick={() => void more('private')} />}
      {refusal && <NotAllRead {...refusal} list={list} />}
    </div>
  );
}

/**
 * A refusal that names no kind counts as the person's own, so it shows in OwnVoices and not in
 * both places.
 */
const isOfMakers = (refusal: { of?: string } | undefined) => refusal?.of !== undefined && refusal.of !== 'private';

interface NotAllReadProps {
  message: string;
  need?: string | undefined;
  list: VoiceList;
}

/**
 * Refresh is offered for every refusal, and the key button only when the need is exactly "key".
 * Giving the key reads the list again.
 */
function NotAllRead({ list: { again, isReading }, message, need }: NotAllReadProps) {
  return (
    <div className="flex items-center gap-3 border-t border-line py-[13px]">
      <p role="alert" className="flex-1 text-ink-2">
        {message}
      </p>
      {need === 'key' && (
        <Button kind="line" onClick={() => openKeyAsk({ from: 'voices', then: again })}>
          Add your key
        </Button>
      )}
      <Button busy={isReading} onClick={again}>
        Refresh voices
      </Button>
      <span role="status" className="sr-only">
        {isReading && 'Checking voice status…'}
      </span>
    </div>
  );
}

/** Voices in sight before somebody asks for more. */
const firstShown = 8;
/**
 * Added with each press, so the rows in sight go from 8 to 28 to 48.
 */
const thenShown = 20;

/** Those that everybody has. */
export function MakersVoices({ list }: { list: VoiceList }) {
  const { known, more } = list;
  const [words, setWords] = useState('');
  const [shown, setShown] = useState(firstShown);
  // A voice with no type lands here, since only "private" marks one as the person's own.
  const all = known?.voices.filter(({ type }) => type !== 'private') ?? [];
  const found = all.filter(voiceMatcher(words));
  const next = useTurnedPages(list, words, found.length);

  // A refusal about these voices comes first, then a mere warning dressed as one, and otherwise
  // nothing. One about the person's own voices is left to OwnVoices.
  const refusal = isOfMakers(known?.refusal) ? known!.refusal : known?.warning ? { message: known.warning } : undefined;
  // Tests all and not found, so a search without a match keeps the section and its search field on
  // screen.
  if (all.length === 0 && !refusal) return null;
  return (
    <section aria-labelledby="makers-voices" data-voices="zentrik" className="pt-8">
      <div className="mb-3 flex items-center gap-3">
        <h2 id="makers-voices" className="cut-wide flex-1 text-title">
          From Zentrik
        </h2>
        <SearchField
          value={words}
          onSearch={setWords}
          placeholder="Search voices"
          aria-label="Search voices"
          className="w-[190px]"
        />
      </div>
      <VoiceRows label="Voices of Zentrik" voices={found.slice(0, shown)} />
      {found.length === 0 && !refusal && <p className="py-3 text-read text-ink-2">No voice of that name so far.</p>}
      {refusal && <NotAllRead {...refusal} list={list} />}
      {((next && !known?.refusal) || found.length > shown) && (
        <ShowMore
          onClick={() => {
            // The state changes only with the next render, so the sum is written out again below.
            // With 10 voices found and 8 shown, the press reveals 2 and asks for another page,
            // because 10 is less than 28.
            setShown(shown + thenShown);
            if (next && found.length < shown + thenShown) void more(next);
          }}
        />
      )}
    </section>
  );
}

const ShowMore = ({ onClick }: { onClick: () => void }) => (
  <FoldButton open={false} className="mt-1 text-read" onClick={onClick}>
    Show more
  </FoldButton>
);
