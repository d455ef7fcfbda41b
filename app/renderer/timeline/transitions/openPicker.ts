import { create } from 'zustand';
import { track } from '../../frame/reports.ts';

/** The seam whose transitions are offered, by the key of its second clip. */
export const usePicker = create<{ seam: string | null }>(() => ({ seam: null }));

export function openPicker(seam: string, via: 'badge' | 'clip_menu'): void {
  track(`transition_picker_opened:${via}`);
  usePicker.setState({ seam });
}

export const closePicker = () => usePicker.setState({ seam: null });

/** Another one may have been opened since. */
export const leavePicker = (seam: string) => usePicker.getState().seam === seam && closePicker();
