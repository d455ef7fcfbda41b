import { factsOf } from '@vantora/agents/engines.ts';
import type { CallEvent } from '@vantora/studio-contracts/bridge/entry.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import type { Folder } from '@vantora/studio-contracts/units.ts';
import { noteGuardRefusal } from '@vantora/system/reports/noteGuardRefusal.ts';
import type { AskPerson } from './askPerson.ts';

/** Refuses a request that would spend the person's credits without their wish. */
export type ConfirmPaidSend = (event: CallEvent, project: Folder, engine: string, wish?: Wish) => Promise<void>;

interface Wish {
  title: string;
  /** What Vantora asked to do. */
  action: string;
}
const anyRequest: Wish = {
  title: 'Allow this action to use Zentrik credits?',
  action: 'send a request to the Vantora agent',
};

interface PaidSendParts {
  ask: AskPerson;
  payer: () => string | undefined;
  /** Whether the person has just pressed something in that window. */
  takePress: (windowId: string) => Promise<boolean>;
  /** Somebody else's work is in the project: its pages may have sent the request, or led to the press. */
  isReceived: (project: Folder) => Promise<boolean>;
}

/** Only the app's own agent is paid from the plan; the others bill the person's own accounts. */
export function guardPaidSends({ ask, isReceived, payer, takePress }: PaidSendParts): ConfirmPaidSend {
  return async ({ sender }, project, engine, { action, title } = anyRequest) => {
    if (!factsOf(engine)?.bundled) return;
    const owner = payer();
    const isPressed = sender.kind === 'window' && (await takePress(sender.windowId));
    const question = {
      message: title,
      detail: `Vantora asked to ${action}. It is paid from the signed-in Zentrik plan of ${owner ?? 'the current account'}.\n\nGo ahead only if you just asked for this yourself.`,
      yes: 'Allow',
    };
    const isWished = (isPressed && !(await isReceived(project))) || (await ask(question, sender));
    // A yes is for the account that it was given for.
    if (isWished && payer() === owner) return;
    noteGuardRefusal('paid', 'not_confirmed', project);
    throw new Refusal('This request was not confirmed, so nothing was sent or spent.');
  };
}
