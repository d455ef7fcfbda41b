import type { SurfaceDesktop } from '@vantora/studio-contracts/bridge/desktop.ts';

declare const presence: SurfaceDesktop<'presenceOverlay'>;

/** The main process, as this window knows it. */
export const overlay = presence;
