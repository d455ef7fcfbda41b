/*
 * Lets the person choose the voice for a spoken request, with search, samples and further pages.
 * Voices reads the list, filters it by status and by the typed words, and splits the result into
 * two groups. A pick goes up through onPick, where VoicePicker writes it into the request and
 * closes the menu.
 */
import { SearchField } from '@vantora/kit/controls/SearchField.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { Voice } from '@vantora/studio-contracts/bridge/areas/voices.ts';
import type { VoiceRequest } from '@vantora/studio-contracts/making/creations.ts';
import { useState } from 'react';
import { navigateTo } from '../frame/navigation/navigateTo.ts';
import { AskPicker } from './AskPicker.tsx';
import { useSamplePlayer } from './useSamplePlayer.ts';
import { HearVoice } from './HearVoice.tsx';
import { useTurnedPages, voiceMatcher } from './useTurnedPages.ts';
import { useVoices } from './useVoices.ts';

interface VoicePickerProps {
  ask: VoiceRequest;
  onChange: (ask: VoiceRequest) => void;
}

/** Who speaks: the person's own voices first. */
export function VoicePicker({ ask, onChange }: VoicePickerProps) {
  return (
    <AskPicker
      what="Voice"
      name={ask.voice_name ?? 'Choose a voice'}
      className="flex max-h-[320px] w-[264px] flex-col p-1.5!"
    >
      {(close) => (
        <Voices
          chosen={ask.voice_id}
          onPick={({ mode, name: called, voice_id }) => {
            // The catalogue's voices are billed by the character, as instant clones are.
            const voice_mode = mode === 'professional' ? mode : 'instant';
            // Id, name and mode are written together: the picker's own label is read from
            // voice_name, so an id alone would leave it out of step. A mode other than
            // professional, or none at all, becomes instant.
            onChange({ ...ask, voice_id, voice_name: called, voice_mode });
            close();
          }}
        />
      )}
    </AskPicker>
  );
}

/** All voices there are; one can be heard before it is taken. */
export function Voices({ chosen, onPick }: { chosen: string | undefined; onPick: (voice: Voice) => void }) {
  const list = useVoices();
  const { known, more } = list;
  const [words, setWords] = useState('');
  // One player serves all the rows, so each HearVoice button sees the same playing, loading and
  // failed ids.
  const player = useSamplePlayer();
  // A voice without a status counts as active. Before the list has arrived the result is simply
  // empty.
  const found = (known?.voices ?? [])
    .filter(({ status = 'ACTIVE' }) => status === 'ACTIVE')
    .filter(voiceMatcher(words));
  // Stays above the early return because React needs the same hooks in the same order at each
  // render. Its result decides whether the button for more voices appears, and is what that button
  // hands to more.
  const next = useTurnedPages(list, words, found.length);

  if (!known) return <p className="animate-late px-2 py-3 text-ink-2">Reading the voices…</p>;
  // A refusal goes before a warning. Either one also suppresses the line about no voice of that
  // name, so a list that could not be read is not passed off as a search without results.
  const lacks = known.refusal?.message ?? known.warning;
  // Each voice lands in exactly one group: private ones in the first, any other type, even a
  // missing one, in the second. A group without voices is dropped together with its heading, so a
  // search that matches two private voices shows the first heading alone.
  const groups = [
    { title: 'Yours', voices: found.filter(({ type }) => type === 'private') },
    { title: 'From Zentrik', voices: found.filter(({ type }) => type !== 'private') },
  ].filter(({ voices }) => voices.length > 0);
  return (
    <>
      <SearchField value={words} onSearch={setWords} placeholder="Search voices" aria-label="Search voices" />
      <div className="mt-1 min-h-0 flex-1 overflow-y-auto">
        {groups.map(({ title, voices }) => (
          <section key={title} aria-label={title}>
            <h3 className="px-2 pt-2 pb-1 text-ink-2">{title}</h3>
            {voices.map((voice) => (
              <div key={voice.voice_id} className="flex items-center rounded-control hover:bg-hover">
                <HearVoice size="tool" voice={voice} player={player} />
                <button
                  type="button"
                  data-voice={voice.voice_id}
                  aria-pressed={voice.voice_id === chosen}
                  onClick={() => onPick(voice)}
                  className="flex h-control min-w-0 flex-1 items-center gap-2 pr-2 pl-1 text-left"
                >
                  <span className="min-w-0 flex-1 truncate">{voice.name}</span>
                  {voice.voice_id === chosen && <Icon name="check" size={14} />}
                </button>
              </div>
            ))}
          </section>
        ))}
        {groups.length === 0 && !lacks && <p className="px-2 py-3 text-ink-2">No voice of that name here.</p>}
        {lacks && (
          <p role="alert" className="px-2 py-2 text-failed">
            {lacks}
          </p>
        )}
        {next && (
          <button
            type="button"
            onClick={() => void more(next)}
            className="h-control w-full rounded-control px-2 text-left text-ink-2 hover:bg-hover hover:text-ink"
          >
            Show more voices
          </button>
        )}
      </div>
      <button
        type="button"
        onClick={() => void navigateTo({ kind: 'settings', section: 'voices' })}
        className="mt-1 flex h-control flex-none items-center gap-2 rounded-control border-t border-line px-2 hover:bg-hover"
      >
        <Icon name="microphone" size={14} />
        Record a voice
      </button>
    </>
  );
}
