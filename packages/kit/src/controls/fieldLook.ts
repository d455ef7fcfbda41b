import { classNames } from '../classNames.ts';

const sizes = {
  tool: 'h-tool px-[9px] text-tool',
  control: 'h-control px-[9px] text-tool',
  home: 'h-home px-3 text-body',
};
export type FieldSize = keyof typeof sizes;

const tones = {
  plain: 'bg-field text-ink inset-ring-line-strong hover:inset-ring-line-control [&>svg]:text-ink-3',
  failed: 'bg-field text-ink inset-ring-failed [&>svg]:text-ink-3',
  disabled: 'text-ink-off inset-ring-line',
};

/** The box around what holds a value. */
export function fieldBox(tone: keyof typeof tones, size?: FieldSize): string {
  return classNames(
    'flex w-full min-w-0 items-center gap-[7px] rounded-control inset-ring transition-shadow',
    tones[tone],
    size && sizes[size],
  );
}

/** The ring lies on the box's edge, and the mouse shows it too: what is typed goes here. */
export const fieldFocus =
  'has-[input:focus,textarea:focus]:outline-2 has-[input:focus,textarea:focus]:-outline-offset-1 has-[input:focus,textarea:focus]:outline-focus data-[preview-state=focus]:-outline-offset-1';
