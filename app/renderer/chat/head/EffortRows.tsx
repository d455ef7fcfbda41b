/*
 * Draws the effort choices of a model as radio rows, led by one that leaves the effort to the
 * agent.
 */
import { MenuRadioGroup } from '@vantora/kit/popups/MenuRadioGroup.tsx';

const words: Record<string, string> = {
  low: 'Low',
  medium: 'Medium',
  high: 'High',
  xhigh: 'Extra high',
  max: 'Maximum',
};

/**
 * An effort without an entry is shown by its own id, so a new one still gets a readable row.
 */
export const effortWords = (effort: string): string => words[effort] ?? effort;

interface EffortRowsProps {
  label?: string;
  /** None: the agent decides. */
  value: string | undefined;
  options: readonly string[];
  onChange: (effort: string | undefined) => void;
}

/**
 * Undefined becomes an empty string for the radio group and is turned back in `onChange`.
 */
export function EffortRows({ label, onChange, options, value = '' }: EffortRowsProps) {
  return (
    <MenuRadioGroup
      label={label}
      value={value}
      onChange={(next: string) => onChange(next || undefined)}
      options={[
        { value: '', label: 'As the agent likes' },
        ...options.map((one) => ({ value: one, label: effortWords(one) })),
      ]}
    />
  );
}
