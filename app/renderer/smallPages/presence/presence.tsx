/*
 * Starts the overlay's page; `paintLook` is registered before the first render is asked for.
 */
import { createRoot } from 'react-dom/client';
import { paintLook } from '../paintLook.ts';
import { overlay } from './overlay.ts';
import { PresenceOverlay } from './PresenceOverlay.tsx';

overlay.onMeta(paintLook);
createRoot(document.getElementById('root')!).render(<PresenceOverlay />);
