import { Select as BaseSelect } from '@base-ui/react/select';
import { useId, type ReactNode } from 'react';
import { Icon } from '../icons/Icon.tsx';
import { classNames } from '../classNames.ts';
import { useIslandChrome } from '../popups/ChromeIsland.tsx';
import { useFloatingLayer } from '../popups/floatingLayer.ts';
import { menuRow, menuSurface } from '../popups/menuLook.ts';
import { popupEdge, popupGap } from '../popups/popupMotion.ts';
import type { PreviewState } from '../previewState.ts';
import { FieldFrame } from './FieldFrame.tsx';
import { fieldBox, type FieldSize } from './fieldLook.ts';

interface SelectOption<Value extends string> {
  value: Value;
  label: string;
  /** Drawn in the list instead of the label: a face, a swatch. */
  content?: ReactNode;
  disabled?: boolean | undefined;
}

interface SelectProps<Value extends string> extends PreviewState {
  label: string;
  /** Off where the name stands beside the field; it then only names it. */
  showLabel?: boolean | undefined;
  /** Shown even when it is not among the options, since it is what holds now. */
  value: Value;
  options: readonly SelectOption<Value>[];
  onChange: (value: Value) => void;
  size?: FieldSize | undefined;
  /** Without box, as wide as its words: for a value in a sentence or a bar. */
  bare?: boolean | undefined;
  placeholder?: string | undefined;
  disabled?: boolean | undefined;
  className?: string | undefined;
}

/** One choice out of a list. Letters jump to it, the arrows go along it. */
export function Select<Value extends string>({
  label,
  showLabel = false,
  value,
  options,
  onChange,
  size = 'control',
  bare = false,
  placeholder,
  disabled,
  className,
  ...state
}: SelectProps<Value>) {
  const id = useId();
  const layer = useFloatingLayer();
  const chrome = useIslandChrome();
  const known = !value || options.some((option) => option.value === value);
  const listed: readonly SelectOption<Value>[] = known ? options : [{ value, label: value }, ...options];
  const look = bare
    ? 'inline-flex h-tool items-center gap-1 rounded-control px-2 text-tool text-ink-2 transition-colors hover:bg-hover hover:text-ink data-popup-open:bg-hover data-disabled:text-ink-off'
    : fieldBox(disabled ? 'disabled' : 'plain', size);
  return (
    <FieldFrame id={id} label={showLabel ? label : undefined} className={className}>
      <BaseSelect.Root
        items={listed}
        value={value || null}
        disabled={disabled}
        onValueChange={(chosen) => chosen !== null && onChange(chosen)}
      >
        <BaseSelect.Trigger {...state} id={id} aria-label={label} className={classNames(look, 'text-left select-none')}>
          <BaseSelect.Value placeholder={placeholder} className="min-w-0 flex-1 truncate data-placeholder:text-ink-3" />
          <BaseSelect.Icon className="flex-none text-ink-3">
            <Icon name="chevronDown" size={13} />
          </BaseSelect.Icon>
        </BaseSelect.Trigger>
        <BaseSelect.Portal container={layer}>
          <BaseSelect.Positioner
            alignItemWithTrigger={false}
            align="start"
            sideOffset={popupGap}
            collisionPadding={popupEdge}
            data-chrome={chrome}
            data-kit-popup
            className="z-(--layer-floating)"
          >
            <BaseSelect.Popup className={classNames(menuSurface, 'min-w-(--anchor-width)')}>
              <BaseSelect.List>
                {listed.map((option) => (
                  <BaseSelect.Item
                    key={option.value}
                    value={option.value}
                    label={option.label}
                    disabled={option.disabled}
                    className={menuRow()}
                  >
                    <span className="grid w-[15px] flex-none place-items-center text-ink-2">
                      <BaseSelect.ItemIndicator>
                        <Icon name="check" size={15} />
                      </BaseSelect.ItemIndicator>
                    </span>
                    <BaseSelect.ItemText>{option.content ?? option.label}</BaseSelect.ItemText>
                  </BaseSelect.Item>
                ))}
              </BaseSelect.List>
            </BaseSelect.Popup>
          </BaseSelect.Positioner>
        </BaseSelect.Portal>
      </BaseSelect.Root>
    </FieldFrame>
  );
}
