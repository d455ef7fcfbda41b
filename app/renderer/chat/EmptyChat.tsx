/*
 * Chooses what an empty chat shows from the state of the agent check. Ideas for the next request
 * appear if an agent can run or the check has no result yet; otherwise the person is offered to
 * connect an agent or to look again.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import { EmptyPlace } from '@vantora/kit/pieces/EmptyPlace.tsx';
import { openConnect } from '../composer/connect/connectAgent.ts';
import { checkAgents, useAgentChoice } from '../composer/agents/agentChoice.ts';
import { NextVideoIdeas } from './ideas/IdeaList.tsx';
import { useChatPlace } from '../composer/prompt/ReplyContext.ts';

/** Before the first request: what to do here, or what is missing for it. */
export function EmptyChat() {
  const { checking, engines, known } = useAgentChoice();
  const { project } = useChatPlace();
  // While the agents are still unknown the usual invitation stands, so the missing-agent message
  // does not flash up before there is an answer.
  if (!known || engines.some(({ runnable }) => runnable)) {
    return (
      <NextVideoIdeas project={project.path}>
        <EmptyPlace title="What should change?" className="bg-transparent">
          Say it in your own words. The agent works on the film, and you can take back all it does.
        </EmptyPlace>
      </NextVideoIdeas>
    );
  }
  // None of these can run at this point. The first three labels serve as examples; with no engines
  // the sentence ends without them.
  const names = engines.slice(0, 3).map(({ label }) => label);
  return (
    <EmptyPlace
      title="No agent on this computer yet"
      className="bg-transparent"
      actions={
        <>
          <Button kind="line" onClick={() => openConnect({ project: null })}>
            Connect an agent
          </Button>
          <Button busy={checking} onClick={() => void checkAgents()}>
            {checking ? 'Looking' : 'Look again'}
          </Button>
        </>
      }
    >
      Vantora works with the coding agents that you have{names.length > 0 && `, such as ${names.join(', ')}`}.
    </EmptyPlace>
  );
}
