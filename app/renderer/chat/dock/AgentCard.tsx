/*
 * Shows what an agent still needs before it can run: a sign-in or Full access. The shared connect
 * state says which agent, project and step it is about, and the list of engines supplies the
 * agent's row. The step 'full-access' gets a card of its own and the other steps share the sign-in
 * card. Presses call the connect functions, and the cards keep no state themselves, so what they
 * show follows the store.
 */
import { Button } from '@vantora/kit/controls/Button.tsx';
import type { EngineRow } from '@vantora/studio-contracts/agents/engineList.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import type { ComponentProps } from 'react';
import { useAgentChoice } from '../../composer/agents/agentChoice.ts';
import { AgentGlyph } from '../../composer/agents/AgentGlyph.tsx';
import { closeConnect, giveFullAccess, takeAgent } from '../../composer/connect/connectAgent.ts';
import { StepBody } from '../../composer/connect/ConnectSteps.tsx';
import { type ConnectState, useConnect } from '../../composer/connect/connectStore.ts';
import { DockCard } from './DockCard.tsx';

/** What the agent needs of the person before the words below can go. */
export function AgentCard({ project }: { project: Folder }) {
  const state = useConnect();
  const engines = useAgentChoice((choice) => choice.engines);
  const row = engines.find(({ id }) => id === state.agent);
  // The connect state is shared, so one begun in another place or for another project must not
  // appear here. An agent that is not in the list has no label to show, and gives no card either.
  if (state.place !== 'chat' || state.project !== project || !row) return null;
  return state.step === 'full-access' ? (
    <FullAccessCard row={row} state={state} />
  ) : (
    <SignInCard
      row={row}
      state={state}
      other={engines.find((one) => one.id !== row.id && one.runnable && one.state === 'ready')}
    />
  );
}

interface CardProps {
  row: EngineRow;
  state: ConnectState;
}

/**
 * other is undefined when no second engine is both runnable and ready, and the offer to switch
 * then falls away. It also hides during a check, while Not now stays until the step is
 * 'signing-in' or 'connected'.
 */
function SignInCard({ other, row, state }: CardProps & { other: EngineRow | undefined }) {
  const { label } = row;
  const isIn = state.step === 'connected';
  // Only a sign-in by browser sets its buttons side by side; the other steps stack them, and the
  // stack hides when it is empty.
  const isOnePress = state.step === 'sign-in' && row.signsInByBrowser;
  return (
    <Card
      row={row}
      aria-label={`Sign in to ${label}`}
      title={`You’re signed ${isIn ? 'in to' : 'out of'} ${label}`}
      data-connect={state.step}
      data-chat-sign-in={state.step}
    >
      {state.forSend && state.step === 'sign-in' && (
        <p className="text-ink-2">Your message is kept and goes once you are in.</p>
      )}
      {state.step === 'sign-in' && <Failure of={state} />}
      <div className={`flex gap-x-1 gap-y-2 ${isOnePress ? 'flex-wrap' : 'flex-col empty:hidden'}`}>
        <StepBody row={row} state={state} />
        {!isIn && state.step !== 'signing-in' && (
          <div className="flex gap-1">
            {other && !state.checking && (
              <Button kind="line" onClick={() => void takeAgent(other.id, 'run_card')}>
                Use {other.label} instead
              </Button>
            )}
            <Button onClick={closeConnect}>Not now</Button>
          </div>
        )}
      </div>
    </Card>
  );
}

function FullAccessCard({ row, state }: CardProps) {
  // One flag drives the busy button, its words and the data attribute, so they change together.
  const { checking } = state;
  // Destructuring runs from left to right, so label is already bound when the default uses it. The
  // text becomes the start of a sentence that goes on with ', so it runs only', so a row's own
  // reason must not end in a full stop.
  const { id, label, whyFullAccess = `${label} has no approval checks of its own` } = row;
  return (
    <Card
      row={row}
      aria-label={`${label} needs Full access`}
      title={`${label} needs Full access`}
      data-connect="full-access"
      data-chat-full-access
      data-full-access-state={checking ? 'turning-on' : 'asking'}
    >
      <p className="text-ink-2">
        {whyFullAccess}, so it runs only with Full access. Your message is kept and goes once it is on.
      </p>
      <Failure of={state} />
      <div className="flex gap-1">
        <Button kind="solid" busy={checking} onClick={() => void giveFullAccess(id)}>
          {checking ? 'Turning on' : 'Turn on'}
        </Button>
        <Button onClick={closeConnect}>Not now</Button>
      </div>
    </Card>
  );
}

const Failure = ({ of: { failure } }: { of: ConnectState }) =>
  failure && (
    <p role="alert" className="text-failed select-text">
      {failure.message}
    </p>
  );

/**
 * title is left out of DockCard's props and declared again as a required string, because it is
 * drawn as the heading and not passed on.
 */
type CardParts = Omit<ComponentProps<typeof DockCard>, 'title'> & { row: EngineRow; title: string };

/**
 * What remains in card, such as aria-label and the data attributes, goes to DockCard unchanged.
 */
function Card({ children, row: { id, label }, title, ...card }: CardParts) {
  return (
    <DockCard {...card}>
      <h3 className="flex items-center gap-2 font-strong">
        <AgentGlyph id={id} label={label} size="line" />
        <span role="alert">{title}</span>
      </h3>
      {children}
    </DockCard>
  );
}
