import { Button } from '@vantora/kit/controls/Button.tsx';
import { FoldButton } from '@vantora/kit/controls/FoldButton.tsx';
import { SearchField } from '@vantora/kit/controls/SearchField.tsx';
import { EmptyPlace } from '@vantora/kit/pieces/EmptyPlace.tsx';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { openKeyAsk } from '../../frame/keyAsk.ts';
import type { VoiceList } from '../../making/useVoices.ts';
import { VoiceRows } from './VoiceRows.tsx';

/** Made after recordings of the person. */
export function OwnVoices({ list: { again, known, more } }: { list: VoiceList }) {
  if (!known) return <p className="animate-late py-3 text-ink-2">Reading your voices…</p>;
  const { next, refusal, voices } = known;
  const own = voices.filter(({ type }) => type === 'private');
  return (
    <div data-voices="own">
      {own.length > 0 && <VoiceRows label="Your voices" voices={own} />}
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

/** Pages that a search may turn by itself, and after which pause in the typing. */
const mostTurned = 4;
const pauseMs = 400;
const enough = 4;
/** Voices in sight before somebody asks for more. */
const firstShown = 8;
const thenShown = 20;

/** Those that everybody has. */
export function MakersVoices({ list: { known, more } }: { list: VoiceList }) {
  const [words, setWords] = useState('');
  const [shown, setShown] = useState(firstShown);
  const turned = useRef({ words: '', pages: 0 });
  const parts = words.toLowerCase().split(/\s+/).filter(Boolean);
  const all = known?.voices.filter(({ type }) => type !== 'private') ?? [];
  const found = all.filter(({ gender = '', language = '', name }) => {
    const facts = `${name} ${String(gender)} ${String(language)}`.toLowerCase().split(/[\s()]+/);
    return parts.every((part) => facts.some((fact) => fact.startsWith(part)));
  });
  const next = ['public', 'library'].find((type) => known?.next[type]);
  const isSparse = parts.length > 0 && found.length < enough && next !== undefined;
  const turnPage = useEffectEvent(() => {
    turned.current.pages += 1;
    if (next) void more(next);
  });
  useEffect(() => {
    if (turned.current.words !== words) turned.current = { words, pages: 0 };
    if (!isSparse || turned.current.pages >= mostTurned) return;
    const timer = setTimeout(() => turnPage(), pauseMs);
    return () => clearTimeout(timer);
    // Looked at anew with each page that has come.
  }, [all.length, isSparse, words]);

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
