import { classNames } from '@vantora/kit/classNames.ts';

const letters: Record<string, string> = { codex: 'Cx', grok: 'Gk', openclaw: 'Ow' };

/** "Open Code" is Oc, "Hermes" is He. */
function lettersOf(label: string): string {
  const [first = '', second = ''] = label.match(/\p{Lu}/gu) ?? [];
  return second && !label.includes(' ') ? first + second.toLowerCase() : label.trim().slice(0, 2);
}

interface AgentGlyphProps {
  id: string;
  label: string;
  /** It cannot work just now. */
  dim?: boolean;
  /** `line`: in a line of text. */
  size?: keyof typeof sizes;
}

const sizes = { row: 'size-8 rounded-[9px] text-tool', line: 'size-5 rounded-[6px] text-[10px] leading-none' };

/** The mark of an agent, beside its name. */
export function AgentGlyph({ dim, id, label, size = 'row' }: AgentGlyphProps) {
  return (
    <span
      aria-hidden
      className={classNames('grid flex-none place-items-center bg-chosen font-title', sizes[size], dim && 'text-ink-3')}
    >
      {letters[id] ?? lettersOf(label)}
    </span>
  );
}
