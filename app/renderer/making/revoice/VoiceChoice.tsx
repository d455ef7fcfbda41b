/*
 * Offers the person's own usable voices for re-voicing, with a sample to hear before choosing. A
 * refusal is shown above the list rather than instead of it, so voices that are known can still be
 * picked. What it offers depends on the cause: adding a key, after which the voices are read
 * again, or simply another try. Recording a new voice leads to the settings.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import type { Voice } from '@vantora/studio-contracts/bridge/areas/voices.ts';
import { openKeyAsk } from '../../frame/keyAsk.ts';
import { navigateTo } from '../../frame/navigation/navigateTo.ts';
import { useSamplePlayer } from '../useSamplePlayer.ts';
import { HearVoice } from '../HearVoice.tsx';
import { useVoices } from '../useVoices.ts';

/** The person's own voices that can speak. */
export function VoiceChoice({ onPick }: { onPick: (voice: Voice) => void }) {
  const { again, known } = useVoices();
  const player = useSamplePlayer();
  // Waits for the first answer only after both hooks have run, as their order must not change
  // between renders.
  if (!known) return <p className="animate-late mt-3 text-ink-2">Reading your voices…</p>;
  // A voice without a status counts as active; one with another status is left out, and so is one
  // that isn't private. If none remain, the hint to make a voice shows only without a refusal,
  // since a failed read doesn't prove that there is none.
  const speaking = known.voices.filter(({ status = 'ACTIVE', type }) => type === 'private' && status === 'ACTIVE');
  return (
    <>
      {known.refusal && (
        <div className="mt-3 flex items-center gap-3">
          <p role="alert" className="flex-1 text-failed">
            {known.refusal.message}
          </p>
          {known.refusal.need === 'key' ? (
            <Button kind="line" onClick={() => openKeyAsk({ from: 'voices', then: again })}>
              Add your key
            </Button>
          ) : (
            <Button kind="line" onClick={again}>
              Try again
            </Button>
          )}
        </div>
      )}
      <ul aria-label="Your voices" className="mt-3 min-h-0 overflow-y-auto">
        {speaking.map((voice) => (
          <li key={voice.voice_id} className="-mx-2 flex items-center gap-1 rounded-control px-2 hover:bg-hover">
            <HearVoice voice={voice} player={player} />
            <button
              type="button"
              data-voice={voice.voice_id}
              onClick={() => onPick(voice)}
              className="h-home min-w-0 flex-1 truncate text-left"
            >
              {voice.name}
            </button>
          </li>
        ))}
      </ul>
      {speaking.length === 0 && !known.refusal && (
        <p className="mt-3 text-ink-2">
          You have no voice yet that could speak this. Reading aloud for a moment makes one.
        </p>
      )}
      <div className="mt-4 flex justify-end">
        <Button kind="line" size="home" onClick={() => void navigateTo({ kind: 'settings', section: 'voices' })}>
          Record a voice
        </Button>
      </div>
    </>
  );
}
