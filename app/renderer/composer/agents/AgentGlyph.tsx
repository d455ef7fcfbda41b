import { classNames } from '@vantora/kit/classNames.ts';

const letters: Record<string, string> = { codex: 'Cx', grok: 'Gk', openclaw: 'Ow' };

/** "Open Code" is Oc, "Hermes" is He. */
function lettersOf(label: string): string {
  const [first = '', second = ''] = label.match(/\p{Lu}/gu) ?? [];
  return second && !label.includes(' ') ? first + second.toLowerCase() : label.trim().slice(0, 2);
}

/** The mark of an agent, beside its name. `dim`: it cannot work just now. */
export function AgentGlyph({ dim, id, label }: { id: string; label: string; dim?: boolean }) {
  return (
    <span
      aria-hidden
      className={classNames(
        'grid size-8 flex-none place-items-center rounded-[9px] bg-chosen text-tool font-title',
        dim && 'text-ink-3',
      )}
    >
      {letters[id] ?? lettersOf(label)}
    </span>
  );
}
