import { create } from 'zustand';
import { onProjectSwitch } from '../../frame/project/projectSession.ts';
import { useLayout } from './layout.ts';
import { closeSideColumn } from './sideColumn.ts';

type Section = 'media' | 'captions' | 'inspirations' | 'catalogue' | 'layers';

/** What the shelf beside the film shows. `asked` counts how often another part of the page has led there. */
export const useShelfSection = create<{ section: Section; asked: number }>(() => ({ section: 'media', asked: 0 }));

onProjectSwitch(() => useShelfSection.setState({ section: 'media' }));

/** Leads the person to a part of the shelf, wherever that is hidden now. */
export function showInShelf(section: Section): void {
  closeSideColumn();
  useLayout.setState({ mediaFolded: false });
  useShelfSection.setState(({ asked }) => ({ section, asked: asked + 1 }));
}
