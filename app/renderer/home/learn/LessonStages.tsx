import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { PathStage } from './lessonPath.ts';

/** Every stage with its lessons. What is not written yet is named, and cannot be pressed. */
export function LessonStages({ onStart, stages }: { stages: readonly PathStage[]; onStart: (id: string) => void }) {
  return stages.map(({ lessons, n, name, open }) => (
    <section key={n} aria-labelledby={`stage-${n}`}>
      <h3 id={`stage-${n}`} className="flex items-baseline gap-2 text-body font-strong">
        <span className="figures font-plain text-ink-3">{n}</span> {name}
      </h3>
      <ol className="mt-1 -ml-2 grid">
        {lessons.map(({ done, id, live, minutes, resumeId, title }) => (
          <li key={id}>
            <button
              type="button"
              disabled={!live || !open}
              title={live && !open ? 'Opens when the stages before it are done' : undefined}
              onClick={() => onStart(resumeId)}
              className="flex h-row w-full items-center gap-2 rounded-control px-2 text-left text-read transition-colors enabled:hover:bg-hover enabled:active:bg-press disabled:text-ink-off"
            >
              <span className="grid w-4 flex-none place-items-center">
                {done && <Icon name="check" size={15} className="text-ink-2" />}
              </span>
              <span className="min-w-0 grow truncate">{title}</span>
              <span className="figures text-tool text-ink-3">
                {done ? 'Done' : live ? minutes > 0 && `${minutes} min` : 'Soon'}
              </span>
            </button>
          </li>
        ))}
      </ol>
    </section>
  ));
}
