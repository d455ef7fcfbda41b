import { useEffect } from 'react';
import { Button } from '@vantora/kit/controls/Button.tsx';
import { AgentPicker } from '../../chat/head/AgentPicker.tsx';
import { followAgents } from '../../composer/agents/agentChoice.ts';
import { hasWords } from '../../composer/references/wordsAndTools.ts';
import { startFilm } from './startFilm.ts';
import { useStart } from './startStore.ts';

export function GoRow() {
  const empty = useStart(({ words }) => !hasWords(words));
  const starting = useStart((start) => start.starting);
  const error = useStart((start) => start.error);
  useEffect(followAgents, []);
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
        <AgentPicker project={null} />
      </div>
      {error && (
        <p role="alert" className="mt-3 text-read text-failed select-text">
          {error}
        </p>
      )}
    </>
  );
}
