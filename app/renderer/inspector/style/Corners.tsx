/*
 * Draws the row for corner radii, either as one field that writes the `border-radius` shorthand or
 * as four that write one longhand each. The radii come in through props and go out through
 * `onPreview` while a value is being tried and `onCommit` once it is settled. The sole state kept
 * here is whether the four fields were asked for; uneven radii bring them up regardless.
 */
import { IconButton } from '@vantora/kit/controls/IconButton.tsx';
import { NumberField } from '@vantora/kit/controls/NumberField.tsx';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import { PropertyRow } from '@vantora/kit/inspector/PropertyRow.tsx';
import { useState } from 'react';

const corners = ['top-left', 'top-right', 'bottom-right', 'bottom-left'] as const;
/**
 * In the same clockwise order as `radii`: the index of a corner picks both its value and the
 * property it writes.
 */
export const cornerNames = corners.map((corner) => `border-${corner}-radius`);

interface CornersProps {
  /** Pixels, clockwise from the top left. */
  radii: readonly number[];
  disabled: boolean;
  onPreview: (styles: Record<string, string>) => void;
  onCommit: (styles: Record<string, string>) => void;
}

/** One radius for all corners, or one for each. */
export function Corners({ radii, disabled, onPreview, onCommit }: CornersProps) {
  const isEven = radii.every((radius) => radius === radii[0]);
  const [each, setEach] = useState(!isEven);
  // Radii can become uneven after the first render, when the initial state is no longer read; a
  // single field would then show just the first of them.
  const isEach = each || !isEven;
  const field = { min: 0, disabled };
  const all = (radius: number) => ({ 'border-radius': `${radius}px` });
  return (
    <PropertyRow
      name="Corners"
      own={radii.some((radius) => radius > 0)}
      onReset={disabled ? undefined : () => onCommit(all(0))}
    >
      {isEach ? (
        corners.map((corner, at) => (
          <NumberField
            {...field}
            key={corner}
            label={`Corner ${corner.replace('-', ' ')}`}
            showLabel={false}
            className="flex-1"
            value={radii[at]!}
            onPreview={(radius) => onPreview({ [cornerNames[at]!]: `${radius}px` })}
            onCommit={(radius) => onCommit({ [cornerNames[at]!]: `${radius}px` })}
          />
        ))
      ) : (
        <NumberField
          {...field}
          label="Corners"
          showLabel={false}
          className="flex-1"
          value={radii[0]!}
          onPreview={(radius) => onPreview(all(radius))}
          onCommit={(radius) => onCommit(all(radius))}
        />
      )}
      <IconButton
        size="mini"
        label={isEach ? 'All corners alike' : 'Each corner by itself'}
        on={isEach}
        disabled={disabled}
        onClick={() => {
          setEach(!isEach);
          // Without this write the radii would stay uneven and keep the four fields open. Radii of
          // 8, 0, 0, 0 all become 8px. Splitting an even set writes nothing.
          if (!isEven) onCommit(all(radii[0]!));
        }}
      >
        <Icon name={isEach ? 'unlink' : 'link'} size={13} />
      </IconButton>
    </PropertyRow>
  );
}
