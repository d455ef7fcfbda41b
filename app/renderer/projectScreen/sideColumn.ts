import { create } from 'zustand';
import { track } from '../frame/reports.ts';

/** The panel that stands in the media's place beside the film; null: the media themselves. */
export const useSideColumn = create<{ open: string | null }>(() => ({ open: null }));

export const closeSideColumn = () => useSideColumn.setState({ open: null });

useSideColumn.subscribe(({ open }, before) => open && open !== before.open && track(`panel_${open}`));
