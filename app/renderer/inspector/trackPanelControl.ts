import { track } from '../frame/reports.ts';

/** Counts a use of the inspector: what kind of control, and its own label. Never what was chosen with it. */
export function trackPanelControl(kind: 'button' | 'select' | 'segmented' | 'toggle' | 'slider', label: string): void {
  track(`panel_control:${kind}:${label.toLowerCase().replaceAll(/[^a-z0-9]+/g, '_')}`);
}
