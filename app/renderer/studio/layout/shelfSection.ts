import { create } from 'zustand';
import { onProjectSwitch } from '../../frame/project/projectSession.ts';
import { useLayout } from './layout.ts';
import { closeSideColumn } from './sideColumn.ts';

type Section = 'media' | 'captions' | 'inspirations' | 'catalogue' | 'layers';

interface ShelfState {
  section: Section;
  /** How often another part of the page has led there. */
  asked: number;
  /** The look or piece that it has led to. */
  item?: string | undefined;
}

/** What the shelf beside the film shows. */
export const useShelfSection = create<ShelfState>(() => ({ section: 'media', asked: 0 }));

onProjectSwitch(() => useShelfSection.setState({ section: 'media', item: undefined }));

/** Leads the person to a part of the shelf, or to one thing of it, wherever that is hidden now. */
export function showInShelf(section: Section, item?: string): void {
  closeSideColumn();
  useLayout.setState({ mediaFolded: false });
  useShelfSection.setState(({ asked }) => ({ section, item, asked: asked + 1 }));
}
