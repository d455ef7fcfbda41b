import { create } from 'zustand';

/** The panel that stands in the media's place beside the film; null: the media themselves. */
export const useSideColumn = create<{ open: string | null }>(() => ({ open: null }));

export const closeSideColumn = () => useSideColumn.setState({ open: null });
