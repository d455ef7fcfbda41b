import { isLive } from '@vantora/studio-contracts/runs/jobState.ts';
import { useLatestRun } from '../dock/useLatestRun.ts';
import { ChatOfferCard } from './ChatOffer.tsx';
import { KeyReminderCard } from './NeedCards.tsx';
import { ProjectPlanCard } from './ProjectPlan.tsx';

/** What the latest answer offers waits above the person's words, until they take it or say something else. */
export function OfferCards() {
  const job = useLatestRun((run) => !isLive(run) && !run.shipped);
  if (!job) return null;
  const { chatOffer, id, plan } = job;
  return (
    <>
      {plan && !plan.started && <ProjectPlanCard key={id} job={job} plan={plan} />}
      {chatOffer && !chatOffer.opened && <ChatOfferCard job={job} offer={chatOffer} />}
      <KeyReminderCard job={job} />
    </>
  );
}
