import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { useState } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { PropertyRow } from '../inspector/PropertyRow.tsx';
import { NumberField } from './NumberField.tsx';
import { readNumber } from './numberText.ts';

beforeEach(() => {
  // jsdom knows no pointer capture.
  Element.prototype.setPointerCapture = () => {};
  Element.prototype.hasPointerCapture = () => false;
});
afterEach(() => {
  cleanup();
  Reflect.deleteProperty(Element.prototype, 'setPointerCapture');
  Reflect.deleteProperty(Element.prototype, 'hasPointerCapture');
});

test.each([
  ['104%', 104],
  [' 1,5 s', 1.5],
  ['−12px', -12],
  ['.5', 0.5],
  ['45°', 45],
  ['1.2.3', null],
  ['twelve', null],
  ['', null],
  ['1e9999', null],
])('%j reads as %j', (text, value) => {
  expect(readNumber(text)).toBe(value);
});

interface OpacityProps {
  onCommit: (value: number) => void;
  onPreview?: (value: number) => void;
  showLabel?: boolean;
}

function Opacity({ onCommit, onPreview, showLabel }: OpacityProps) {
  const [value, setValue] = useState(50);
  return (
    <NumberField
      label="Opacity"
      showLabel={showLabel}
      unit="%"
      min={0}
      max={100}
      value={value}
      onPreview={onPreview}
      onCommit={(next) => {
        setValue(next);
        onCommit(next);
      }}
    />
  );
}

const drag = { pointerId: 1, button: 0, clientX: 100, clientY: 0 };

test('dragging the name previews, and saves once on release', () => {
  const [onCommit, onPreview] = [vi.fn(), vi.fn()];
  render(<Opacity onCommit={onCommit} onPreview={onPreview} />);
  const name = screen.getByText('Opacity');
  fireEvent.pointerDown(name, drag);
  fireEvent.pointerMove(name, { ...drag, clientX: 110 });
  fireEvent.pointerMove(name, { ...drag, clientX: 190 });
  expect(onPreview.mock.calls).toEqual([[60], [100]]);
  expect(onCommit).not.toHaveBeenCalled();
  fireEvent.pointerUp(name, drag);
  expect(onCommit.mock.calls).toEqual([[100]]);
});

test('an arrow that is held steps many times and saves once; the next one goes on from there', () => {
  const onCommit = vi.fn();
  // Its owner takes a while to show what was saved.
  render(<NumberField label="X" value={10} onCommit={onCommit} />);
  const input = screen.getByLabelText<HTMLInputElement>('X');
  for (let step = 0; step < 4; step += 1) fireEvent.keyDown(input, { key: 'ArrowUp' });
  expect([input.value, onCommit.mock.calls]).toEqual(['14', []]);
  fireEvent.keyUp(input, { key: 'ArrowUp' });
  fireEvent.keyDown(input, { key: 'ArrowDown' });
  fireEvent.blur(input);
  expect(onCommit.mock.calls).toEqual([[14], [13]]);
});

test('what its owner gives next is shown, also when that is the number before', () => {
  const field = (value: number) => <NumberField label="X" value={value} onCommit={() => {}} />;
  const { rerender } = render(field(10));
  const input = screen.getByLabelText<HTMLInputElement>('X');
  fireEvent.keyDown(input, { key: 'ArrowUp' });
  fireEvent.keyUp(input, { key: 'ArrowUp' });
  rerender(field(11));
  rerender(field(10));
  expect(input.value).toBe('10');
});

test('Escape takes a drag back', () => {
  const [onCommit, onPreview] = [vi.fn(), vi.fn()];
  render(<Opacity onCommit={onCommit} onPreview={onPreview} />);
  const name = screen.getByText('Opacity');
  fireEvent.pointerDown(name, drag);
  fireEvent.pointerMove(name, { ...drag, clientX: 110 });
  fireEvent.keyDown(name, { key: 'Escape' });
  fireEvent.pointerUp(name, drag);
  expect(onPreview).toHaveBeenLastCalledWith(50);
  expect(onCommit).not.toHaveBeenCalled();
});

test('a typed number goes to the element that it was typed for, also when the field leaves with it', () => {
  const [first, second] = [vi.fn(), vi.fn()];
  const field = (value: number, onCommit: (value: number) => void) => (
    <NumberField label="X" value={value} onCommit={onCommit} />
  );
  const { rerender, unmount } = render(field(10, first));
  const input = screen.getByLabelText<HTMLInputElement>('X');
  fireEvent.change(input, { target: { value: '20' } });
  rerender(field(300, second));
  fireEvent.blur(input);
  expect([first.mock.calls, second.mock.calls]).toEqual([[[20]], []]);

  fireEvent.change(input, { target: { value: '310' } });
  unmount();
  expect(second.mock.calls).toEqual([[310]]);
});

test('the name of a row drags the number beside it, and puts nothing back to its default', () => {
  const [onCommit, onReset] = [vi.fn(), vi.fn()];
  render(
    <PropertyRow name="See-through" own onReset={onReset}>
      <Opacity onCommit={onCommit} showLabel={false} />
    </PropertyRow>,
  );
  const name = screen.getByText('See-through');
  fireEvent.pointerDown(name, drag);
  fireEvent.pointerMove(name, { ...drag, clientX: 110 });
  fireEvent.pointerUp(name, drag);
  fireEvent.click(name);
  expect([onCommit.mock.calls, onReset.mock.calls]).toEqual([[[60]], []]);
  fireEvent.click(screen.getByRole('button', { name: 'See-through: back to the default' }));
  expect(onReset).toHaveBeenCalledOnce();
});
