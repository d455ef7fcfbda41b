import { showCombo } from '@vantora/kit/keys/showCombo.ts';
import type { HistoryRow } from '@vantora/studio-contracts/history/historyStep.ts';
import { GoToStep } from './GoToStep.tsx';

/** Stands where the project is now, while what came after it is taken out. */
export function WentBack({ step: { id, label } }: { step: HistoryRow }) {
  return (
    <div
      role="group"
      aria-label="Went back"
      data-went-back={id}
      className="flex flex-wrap items-center gap-x-2 py-1 text-ink-2"
    >
      <span className="min-w-0 flex-1">
        Went back to before “{label}”. {showCombo('mod+shift+z')} puts it back
      </span>
      <GoToStep step={id} side="after" label="Redo" />
    </div>
  );
}
