/*
 * Choices for the text tools: font weights with their names, and the sides that text aligns to. A
 * weight without a name here, such as 350, is labelled with its number.
 */
import { Icon } from '@vantora/kit/icons/Icon.tsx';

/**
 * `Object.keys` lists such whole-number keys in ascending order, so the full list runs from Thin
 * to Black.
 */
const names: Readonly<Record<string, string>> = {
  '100': 'Thin',
  '200': 'Extra light',
  '300': 'Light',
  '400': 'Regular',
  '500': 'Medium',
  '600': 'Semibold',
  '700': 'Bold',
  '800': 'Extra bold',
  '900': 'Black',
};

/** Those of a typeface; all, where it does not say which it has. */
export const weightOptions = (weights: readonly number[]) =>
  (weights.length > 0 ? weights.map(String) : Object.keys(names)).map((value) => ({
    value,
    label: names[value] ?? value,
  }));

export const textSides = [
  { value: 'left', label: 'Left', icon: <Icon name="alignLeft" size={15} /> },
  { value: 'center', label: 'Centre', icon: <Icon name="alignCenter" size={15} /> },
  { value: 'right', label: 'Right', icon: <Icon name="alignRight" size={15} /> },
];
