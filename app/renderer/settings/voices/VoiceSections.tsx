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
export function OwnVoices({ list: { again, known, more } }: { list: VoiceList }) {
  const project = useProject();
  const [speaking, setSpeaking] = useState<Voice>();
  const canSpeak = useFlag('desktop-voice-mirror') && project !== null;
  if (!known) return <p className="animate-late py-3 text-ink-2">Reading your voices…</p>;
  const { next, refusal, voices } = known;
  const own = voices.filter(({ type }) => type === 'private');
  return (
    <div data-voices="own">
      {own.length > 0 && <VoiceRows label="Your voices" voices={own} onSpeak={canSpeak ? setSpeaking : undefined} />}
      {speaking && project && <SpeakDialog voice={speaking} project={project} onClose={() => setSpeaking(undefined)} />}
      {own.length === 0 && !refusal && (
        <EmptyPlace title="No voices yet">Read aloud for half a minute, and your films can speak as you do.</EmptyPlace>
      )}
      {next.private && <ShowMore onClick={() => void more('private')} />}
      {refusal && (
        <div className="flex items-center gap-3 border-t border-line py-[13px]">
          <p role="alert" className="flex-1 text-ink-2">
            {refusal.message}
          </p>
          {refusal.need === 'key' && (
            <Button kind="line" onClick={() => openKeyAsk({ from: 'voices', then: again })}>
              Add your key
            </Button>
          )}
          <Button onClick={again}>Refresh voices</Button>
        </div>
      )}
    </div>
  );
}

/** Voices in sight before somebody asks for more. */
const firstShown = 8;
const thenShown = 20;

/** Those that everybody has. */
export function MakersVoices({ list }: { list: VoiceList }) {
  const { known, more } = list;
  const [words, setWords] = useState('');
  const [shown, setShown] = useState(firstShown);
  const all = known?.voices.filter(({ type }) => type !== 'private') ?? [];
  const found = all.filter(voiceMatcher(words));
  const next = useTurnedPages(list, words, found.length);

  if (all.length === 0) return null;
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
      {found.length === 0 && <p className="py-3 text-read text-ink-2">No voice of that name so far.</p>}
      {known?.warning && (
        <p role="alert" className="py-2 text-read text-ink-2">
          {known.warning}
        </p>
      )}
      {(next || found.length > shown) && (
        <ShowMore
          onClick={() => {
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
