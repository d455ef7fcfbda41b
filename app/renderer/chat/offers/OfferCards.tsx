import { Button } from '@vantora/kit/controls/Button.tsx';
import type { AgentJob } from '@vantora/studio-contracts/jobs/agentJob.ts';
import { isLive } from '@vantora/studio-contracts/jobs/jobState.ts';
import { useEffect } from 'react';
import { openKeyAsk } from '../../frame/keyAsk.ts';
import { track } from '../../frame/reports.ts';
import { DockCard } from '../dock/DockCard.tsx';
import { useLatestRun } from '../dock/useLatestRun.ts';
import { entriesOf } from '../model/runChanges.ts';
import { ChatOfferCard } from './ChatOffer.tsx';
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

const keyTexts: Record<string, { title: string; body: (makes: string) => string; action: string }> = {
  key: {
    title: 'This needs your Zentrik key',
    body: (makes) => `With a key, ${makes} is made right away.`,
    action: 'Add your key',
  },
  rejected: {
    title: 'Zentrik did not take your key',
    body: (makes) => `With another key, ${makes} is made right away.`,
    action: 'Change your key',
  },
};

const reminded = new Set<string>();

/** The run stopped short of something that only the person's own key pays for. */
function KeyReminderCard({ job }: { job: AgentJob }) {
  const { makes, need = '' } = entriesOf(job.log, 'zentrikKey').findLast(({ stopped }) => stopped) ?? {};
  const texts = keyTexts[need];
  useEffect(() => {
    if (!texts || reminded.has(need)) return;
    reminded.add(need);
    track(`zentrik_key_reminded:${need}`);
  }, [need, texts]);
  if (!texts) return null;
  function ask() {
    track(`zentrik_key_asked:reminder:${need}`);
    openKeyAsk({ from: 'chat', chat: true, goOn: true });
  }
  return (
    <DockCard aria-label={texts.title} data-zentrik-key-reminder={need}>
      <h3 className="font-strong">{texts.title}</h3>
      <p className="text-ink-2">{texts.body(makes ? `the ${makes}` : 'what you asked for')}</p>
      <Button kind="solid" size="tool" className="self-start" onClick={ask}>
        {texts.action}
      </Button>
    </DockCard>
  );
}
