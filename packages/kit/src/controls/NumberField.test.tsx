import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import { useState } from 'react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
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

function Opacity({ onCommit, onPreview }: { onCommit: (value: number) => void; onPreview?: (value: number) => void }) {
  const [value, setValue] = useState(50);
  return (
    <NumberField
      label="Opacity"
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
