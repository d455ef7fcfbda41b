/*
 * Shows the look dialog while the store holds a request in asked, and clears that request on
 * closing and on unmount.
 */
import { useEffect } from 'react';
import { later } from '../../frame/screens/later.tsx';
import { useLookPicker } from './lookPicker.ts';

const LookPickerDialog = later(async () => (await import('./LookPickerDialog.tsx')).LookPickerDialog);
const close = () => useLookPicker.setState({ asked: null });

export function LookPicker() {
  const { asked } = useLookPicker();
  useEffect(() => close, []);
  return asked && <LookPickerDialog {...asked} onClose={close} />;
}
