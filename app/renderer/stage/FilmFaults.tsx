import { TextButton } from '@vantora/kit/controls/TextButton.tsx';
import { projectChat } from '../composer/projectChat.ts';
import { NO_ANSWER } from '../player/player.ts';
import { useFilm, usePlayer } from '../studio/FilmContext.ts';

/** What is wrong in the film. A picture that only stands still does not say why. */
export function FilmFaults() {
  const { path, player } = useFilm();
  const copyFailed = usePlayer(({ copies }) => copies.failed > 0);
  const [first, ...more] = usePlayer(({ failures }) => failures).filter((sentence) => sentence !== NO_ANSWER);
  if (!first) return null;
  const sentences = [first, ...more].join('\n');
  const ask = () => projectChat(path).draft.add(`Fix this: ${sentences}`);
  return (
    <span role="alert" data-film-faults className="flex min-w-0 items-center gap-2">
      <span title={sentences} className="truncate text-failed">
        {first}
      </span>
      {more.length > 0 && <span className="figures flex-none text-ink-3">and {more.length} more</span>}
      {copyFailed && (
        <TextButton className="flex-none" onClick={() => player.link()?.send('retry-preview-copies', {})}>
          Try again
        </TextButton>
      )}
      <TextButton className="flex-none" onClick={ask}>
        Ask for a fix
      </TextButton>
    </span>
  );
}
