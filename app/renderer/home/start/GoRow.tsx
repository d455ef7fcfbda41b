import { Button } from '@vantora/kit/controls/Button.tsx';
import { AgentPick } from './AgentPick.tsx';
import { startFilm } from './startFilm.ts';
import { useStart } from './startStore.ts';

export function GoRow() {
  const empty = useStart(({ words }) => !words.trim());
  const starting = useStart((start) => start.starting);
  const error = useStart((start) => start.error);
  return (
    <>
      <div className="mt-4 flex flex-none items-center gap-2.5">
        <Button
          kind="go"
          size="go"
          busy={starting}
          blocked={empty ? 'Say what the film is about first' : null}
          onClick={() => void startFilm()}
        >
          {starting ? 'Starting' : 'Let’s go'}
        </Button>
        <AgentPick />
      </div>
      {error && (
        <p role="alert" className="mt-3 text-read text-failed select-text">
          {error}
        </p>
      )}
    </>
  );
}
