import { create } from 'zustand';

/** Where the page can go. `settings` lies over the screen, the others replace it. */
export type NavigationTarget =
  | { kind: 'home' }
  | { kind: 'project'; path: string }
  | { kind: 'settings'; section?: string }
  | { kind: 'kits'; kitId?: string }
  | { kind: 'academy' }
  | { kind: 'inspirations' }
  | { kind: 'publish' }
  | { kind: 'dna' };

export type SettingsTarget = Extract<NavigationTarget, { kind: 'settings' }>;
/** A page in Home's place, reached from its sidebar. */
export type HomeTarget = Exclude<NavigationTarget, { kind: 'project' | 'settings' }>;

interface View {
  home: HomeTarget;
  settings: SettingsTarget | null;
  sidebarOpen: boolean;
}

const sidebarPlace = 'vna-sidebar';

export const useView = create<View>(() => ({
  home: { kind: 'home' },
  settings: null,
  sidebarOpen: localStorage.getItem(sidebarPlace) !== 'folded',
}));

export function toggleSidebar(): void {
  const sidebarOpen = !useView.getState().sidebarOpen;
  localStorage.setItem(sidebarPlace, sidebarOpen ? 'open' : 'folded');
  useView.setState({ sidebarOpen });
}

export function closeSettings(): void {
  useView.setState({ settings: null });
}
