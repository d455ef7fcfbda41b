import { useState } from 'react';
import { useAccount } from '../../account/accountStore.ts';
import { useFlag } from '../../frame/flags.ts';
import { OwnAvatars } from '../avatars/OwnAvatars.tsx';
import { CloneCard } from './CloneCard.tsx';
import { OwnVoices } from './OwnVoices.tsx';

/** The person's own voices, and the way to one more. */
export function VoicesPane() {
  const name = useAccount(({ account }) => (account?.state === 'signed-in' ? account.name : null));
  const hasAvatars = useFlag('desktop-orrery-6');
  const [made, setMade] = useState(0);
  const first = name?.trim().split(/\s+/)[0];
  return (
    <>
      <h2 className="cut-wide mb-3 text-title">Yours</h2>
      <OwnVoices key={made} />
      <CloneCard
        key={name}
        defaultName={first ? `${first}'s voice` : ''}
        onMade={() => setMade((count) => count + 1)}
      />
      {hasAvatars && <OwnAvatars />}
    </>
  );
}
