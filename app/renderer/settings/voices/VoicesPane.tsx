/*
 * Lays out the voices page: the person's own voices, the card for making another, avatars if their
 * flag is on, and everybody's voices.
 */
import { useFlag } from '../../frame/flags.ts';
import { useVoices } from '../../making/useVoices.ts';
import { OwnAvatars } from '../avatars/OwnAvatars.tsx';
import { CloneCard } from './CloneCard.tsx';
import { useOwnVoiceName } from './useOwnVoiceName.ts';
import { MakersVoices, OwnVoices } from './VoiceSections.tsx';

/** The person's own voices, the way to one more, and those that everybody has. */
export function VoicesPane() {
  const name = useOwnVoiceName();
  const hasAvatars = useFlag('desktop-orrery-6');
  // Read once and handed to both sections, so that a newly made voice, which calls again,
  // refreshes them together.
  const list = useVoices();
  return (
    <>
      <h2 className="cut-wide mb-3 text-title">Yours</h2>
      <OwnVoices list={list} />
      <CloneCard defaultName={name} onMade={list.again} />
      {hasAvatars && <OwnAvatars />}
      <MakersVoices list={list} />
    </>
  );
}
