import IconContrast from '@tabler/icons-react/icons/IconContrast';
import IconKeyboard from '@tabler/icons-react/icons/IconKeyboard';
import type { ComponentType, ReactNode } from 'react';
import { AppearancePane } from './appearance/AppearancePane.tsx';
import { sectionIds, type SectionId } from './sectionIds.ts';
import { ShortcutsPane } from './shortcuts/ShortcutsPane.tsx';

export interface Section {
  id: SectionId;
  label: string;
  icon: ReactNode;
  /** Under the heading "Account". */
  ofAccount?: boolean;
  Pane: ComponentType;
}

/** One line for each. */
const built: { [Id in SectionId]?: Omit<Section, 'id'> } = {
  appearance: { label: 'Appearance', icon: <IconContrast size={16} stroke={1.75} />, Pane: AppearancePane },
  shortcuts: { label: 'Shortcuts', icon: <IconKeyboard size={16} stroke={1.75} />, Pane: ShortcutsPane },
};

export const sections: readonly Section[] = sectionIds.flatMap((id) => (built[id] ? { id, ...built[id] } : []));
