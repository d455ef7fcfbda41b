import { Button } from '@vantora/kit/controls/Button.tsx';

const listed = new Intl.ListFormat('en-GB');

interface TwinNoteProps {
  cameras: readonly string[];
  who: string;
  /** The person means it. */
  kept: boolean;
  onKeep: () => void;
}

/** Two cameras on one person are as often a slip as they are meant. */
export function TwinNote({ cameras, kept, onKeep, who }: TwinNoteProps) {
  const all = cameras.length > 2 ? 'all' : 'both';
  return (
    <p
      role="status"
      data-podcast-twin={kept ? 'kept' : 'open'}
      className="mb-2.5 flex items-center gap-2 rounded-panel py-1.5 pr-1.5 pl-3 data-[podcast-twin=kept]:p-0 data-[podcast-twin=open]:inset-ring data-[podcast-twin=open]:inset-ring-failed"
    >
      <span className="min-w-0 flex-1">
        {listed.format(cameras)} {all} show {who}.{kept && ' You kept it.'}
      </span>
      {!kept && (
        <Button size="tool" kind="line" onClick={onKeep}>
          Keep {all}
        </Button>
      )}
    </p>
  );
}
