/*
 * Puts a button for generating media in front of the first-media popup, and blocks it while the
 * film's locks carry a refusal.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { useCreationKinds } from '../../making/creationHistory.ts';
import { FirstMedia } from '../../making/FirstMedia.tsx';
import { useFilmState } from '../../studio/FilmContext.ts';

/** Not there where nothing can be made. */
export function GenerateMedia() {
  // Read ahead of the early return, because React needs the same hooks in the same order at each
  // render.
  const refused = useFilmState(({ locks }) => locks.refused);
  if (useCreationKinds().length === 0) return null;
  return (
    <FirstMedia
      trigger={
        <Button kind="line" blocked={refused}>
          <Icon name="image" />
          Generate media
        </Button>
      }
    />
  );
}
