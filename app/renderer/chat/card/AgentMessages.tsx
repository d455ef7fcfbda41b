import type { AgentJob } from '@vantora/studio-contracts/jobs/agentJob.ts';
import { ReplyText } from '../reply/ReplyText.tsx';
import { useChatPlace } from '../reply/ReplyContext.ts';

/** What the agent has shown on the way, in its own words. */
export function AgentMessages({ messages = [] }: Pick<AgentJob, 'messages'>) {
  return messages.map(({ text, attachments = [] }, place) => (
    <div key={place} data-agent-message className="flex flex-col gap-2">
      {text && <ReplyText text={text} />}
      {attachments.length > 0 && (
        <div className={attachments.length > 1 ? 'grid grid-cols-2 gap-1.5' : ''}>
          {attachments.map(({ path, kind }) => (
            <ShownFile key={path} path={path} kind={kind} />
          ))}
        </div>
      )}
    </div>
  ));
}

function ShownFile({ path, kind }: { path: string; kind: string }) {
  const { fileAddress } = useChatPlace();
  const address = fileAddress(path);
  const name = path.slice(path.lastIndexOf('/') + 1);
  const look = 'max-h-64 w-full rounded-clip bg-sunk object-contain';
  if (!address) return null;
  switch (kind) {
    case 'image':
      return <img alt={name} loading="lazy" src={address} className={look} />;
    case 'video':
      return <video aria-label={name} controls preload="metadata" src={address} className={look} />;
    case 'audio':
      return <audio aria-label={name} controls preload="none" src={address} className="col-span-2 h-9 w-full" />;
    default:
      return <span className="col-span-2 truncate text-tool text-ink-2">{name}</span>;
  }
}
