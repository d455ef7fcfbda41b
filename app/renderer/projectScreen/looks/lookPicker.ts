import { create } from 'zustand';
import type { LookPickerDialogProps } from './LookPickerDialog.tsx';

/** What the dialog was opened for. It outlives the panel from which that was done. */
export const useLookPicker = create<{ asked: Omit<LookPickerDialogProps, 'onClose'> | null }>(() => ({ asked: null }));
