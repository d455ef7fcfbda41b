import { create } from 'zustand';

/** The request to whose moment the screen has taken the person, while it is at work: its bubble is lit. */
export const useFollowedRun = create<{ number: number | null }>(() => ({ number: null }));
