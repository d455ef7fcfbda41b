import { Button } from '@vantora/kit/controls/Button.tsx';
import { ExternalLinkButton } from '@vantora/kit/controls/ExternalLinkButton.tsx';
import type { SavedKey } from '@vantora/studio-contracts/bridge/areas/zentrikKey.ts';
import type { AgentJob } from '@vantora/studio-contracts/runs/agentJob.ts';
import { useEffect, useState } from 'react';
import { useMakerPages } from '../../account/paying/makerPages.ts';
import { openKeyAsk } from '../../frame/keyAsk.ts';
import { track } from '../../frame/reports.ts';
import { DockCard } from '../dock/DockCard.tsx';
import { FailureFrame } from '../failure/FailureFrame.tsx';
import { listFiles } from '../model/callWords.ts';
import { runNeeds, type RunNeed } from '../model/runNeeds.ts';

/** In the run that wanted something paid. `isReminded`: what it was stopped for waits above the person's words instead. */
export function NeedCards({ isReminded, job }: { job: AgentJob; isReminded: boolean }) {
  return useRunNeeds(job)
    .filter(({ stopped }) => !(stopped && isReminded))
    .map((one) => (
      <FailureFrame
        key={one.need}
        data-need={one.need}
        mark="waits"
        title={one.title}
        line={one.body}
        buttons={<NeedCardAction need={one} />}
      >
        {one.prompt && (
          <p title={one.prompt} className="line-clamp-2 text-tool text-ink-3">
            “{one.prompt}”
          </p>
        )}
        {one.made.length > 0 && <p className="text-tool text-ink-3">It went on with {listFiles(one.made)}.</p>}
      </FailureFrame>
    ));
}

const reminded = new Set<string>();

/** The latest run was stopped short of something that nobody pays for yet. */
export function KeyReminderCard({ job }: { job: AgentJob }) {
  const waiting = useRunNeeds(job).findLast(({ stopped }) => stopped);
  const need = waiting?.need;
  useEffect(() => {
    if (!need || reminded.has(need)) return;
    reminded.add(need);
    track(`zentrik_key_reminded:${need}`);
  }, [need]);
  if (!waiting) return null;
  return (
    <DockCard aria-label={waiting.title} data-zentrik-key-reminder={need}>
      <h3 className="font-strong">{waiting.title}</h3>
      <p className="text-ink-2">{waiting.body}</p>
      <NeedCardAction goOn need={waiting} />
    </DockCard>
  );
}

/** `goOn`: the work that waits is taken up again once the key is saved. */
function NeedCardAction({ goOn = false, need: { action, byKey, need } }: { need: RunNeed; goOn?: boolean }) {
  const noteAsk = () => track(`zentrik_key_asked:${goOn ? 'reminder' : 'card'}:${need}`);
  if (!byKey) return <BillingLink words={action} onPress={noteAsk} />;
  function ask() {
    noteAsk();
    openKeyAsk({ from: 'chat', chat: true, goOn });
  }
  return (
    <Button kind={goOn ? 'solid' : 'line'} size="tool" className="self-start" onClick={ask}>
      {action}
    </Button>
  );
}

/** Credits and plans are bought on the maker's own page. */
function BillingLink({ onPress, words }: { words: string; onPress: () => void }) {
  const pages = useMakerPages();
  if (!pages) return null;
  return (
    <span className="flex">
      <ExternalLinkButton size="tool" href={pages.credits} onClick={onPress}>
        {words}
      </ExternalLinkButton>
    </span>
  );
}

/** The key is asked about only for a run that wanted one, and nothing shows before the answer. */
function useRunNeeds({ log, shipped }: AgentJob): RunNeed[] {
  const asks = !shipped && log.some(({ kind }) => kind === 'zentrikKey');
  const [key, setKey] = useState<SavedKey>();
  useEffect(() => {
    if (!asks) return;
    const read = () => void desktop.zentrikKey.peek().then(setKey, () => setKey(null));
    read();
    return desktop.zentrikKey.onChanged(read);
  }, [asks]);
  return asks && key !== undefined ? runNeeds(log, key) : [];
}
