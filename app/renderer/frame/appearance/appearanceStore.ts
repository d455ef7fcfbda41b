/*
 * Keeps the looks in one store, filled from `localStorage`, and mirrors them on the root element
 * as data attributes and CSS variables. A write is checked, stored and then shown; a change from
 * another window comes in through the `storage` event and is shown the same way. `startAppearance`
 * draws the first state and adds listeners that are not removed, so it belongs at the start of a
 * window and runs once.
 */
import {
  appearanceFrom,
  themeFrom,
  type Appearance,
  type Chrome,
  type ResolvedChrome,
} from '@vantora/studio-contracts/appearance.ts';
import { useSyncExternalStore } from 'react';
import { createStore, useStore } from 'zustand';
import { themeColours } from './themeColours.ts';

/** `theme-boot.js` reads it too, before anything paints. */
const storageKey = 'vna-desktop-appearance';

const store = createStore<Appearance>(() => appearanceFrom(readStored()));

/** The person's looks. Callers write the whole record, made from the current one. */
export const appearanceStore = {
  read: store.getState,
  subscribe: store.subscribe,
  write(next: Appearance) {
    const appearance = appearanceFrom(next);
    try {
      localStorage.setItem(storageKey, JSON.stringify(appearance));
    } catch (failure) {
      // Storage may be full or blocked. The looks still change here, but a reload will not find
      // them.
      console.warn('[appearance] kept for this window only', failure);
    }
    // The browser sends no `storage` event to the window that wrote, so this one has to show the
    // change itself.
    show(appearance);
  },
};

export function useAppearance(): Appearance {
  return useStore(store);
}

/** Puts the looks on the document, and keeps up with the system and with other windows of the app. */
export function startAppearance(): void {
  show(store.getState());
  // The state is read at the time of the change, so the newest choice counts. With a fixed 'paper'
  // or 'night' the chrome comes out the same.
  darkPreference().addEventListener('change', () => applyAppearance(store.getState()));
  window.addEventListener('storage', (event) => {
    if (event.key === storageKey) show(appearanceFrom(readStored()));
  });
}

export function resolveChrome(choice: Chrome): ResolvedChrome {
  if (choice !== 'system') return choice;
  return darkPreference().matches ? 'night' : 'paper';
}

/** The chrome that the page has now. */
export function useResolvedChrome(): ResolvedChrome {
  // Subscribes whatever the choice is, since a hook may not be called conditionally.
  const systemIsDark = useSyncExternalStore(followSystem, () => darkPreference().matches);
  const { chrome } = useAppearance();
  return chrome === 'system' ? (systemIsDark ? 'night' : 'paper') : chrome;
}

/** Hears the system turn light or dark. Returns its stop. */
export function followSystem(listener: () => void): () => void {
  // Each `matchMedia` call gives a new object, so the listener has to be removed from the very one
  // it was added to.
  const preference = darkPreference();
  preference.addEventListener('change', listener);
  return () => preference.removeEventListener('change', listener);
}

export function applyAppearance({ chrome: choice, accent, agent, themes }: Appearance): void {
  const { dataset, style } = document.documentElement;
  // Resolved before the theme is looked up, because themes are kept under 'paper' and 'night', not
  // under 'system'.
  const chrome = resolveChrome(choice);
  dataset.chrome = chrome;
  dataset.accent = accent;
  dataset.agentSkin = agent.skin;
  style.setProperty('--agent', agent.body);
  style.setProperty('--agent-size', String(agent.size));
  const theme = themeFrom(themes[chrome]);
  if (theme) {
    dataset.look = 'custom';
    dataset.face = theme.font;
    for (const [name, value] of Object.entries(themeColours(theme))) style.setProperty(name, value);
  } else {
    delete dataset.look;
    delete dataset.face;
  }
}

function show(appearance: Appearance) {
  // The document comes first, so subscribers that the store wakes already find the new looks on
  // the page.
  applyAppearance(appearance);
  // `true` replaces the state instead of merging into it.
  store.setState(appearance, true);
}

function darkPreference() {
  return matchMedia('(prefers-color-scheme: dark)');
}

function readStored(): unknown {
  try {
    // An absent key reads as an empty record, just as text that cannot be parsed does below.
    // `appearanceFrom` gets the result unchecked.
    return JSON.parse(localStorage.getItem(storageKey) ?? '{}');
  } catch {
    return {};
  }
}
