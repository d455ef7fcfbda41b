/*
 * Joins a table of panes with the ordered ids into the list of settings sections. This happens
 * once, when the module loads, and gives two lists: one with all sections that fit this place, and
 * one without those that need services. `sectionsNow` and `useSections` choose between the two by
 * whether there is an account value, the first for a single reading and the second for components.
 */
import IconAdjustmentsHorizontal from '@tabler/icons-react/icons/IconAdjustmentsHorizontal';
import IconContrast from '@tabler/icons-react/icons/IconContrast';
import IconDatabase from '@tabler/icons-react/icons/IconDatabase';
import IconGauge from '@tabler/icons-react/icons/IconGauge';
import IconKey from '@tabler/icons-react/icons/IconKey';
import IconKeyboard from '@tabler/icons-react/icons/IconKeyboard';
import IconTerminal2 from '@tabler/icons-react/icons/IconTerminal2';
import { Icon } from '@vantora/kit/icons/Icon.tsx';
import type { ComponentType, ReactNode } from 'react';
import { accountNow, useAccount } from '../account/accountStore.ts';
import { isBrowserBridge } from '../frame/bridge/browserBridge.ts';
import { AccountPane } from './account/AccountPane.tsx';
import { AgentsPane } from './agents/AgentsPane.tsx';
import { ApiKeyPane } from './apiKey/ApiKeyPane.tsx';
import { AppearancePane } from './appearance/AppearancePane.tsx';
import { CloudPane } from './cloud/CloudPane.tsx';
import { GeneralPane } from './general/GeneralPane.tsx';
import { sectionIds, type SectionId } from './sectionIds.ts';
import { StoragePane } from './storage/StoragePane.tsx';
import { ShortcutsPane } from './shortcuts/ShortcutsPane.tsx';
import { UpdatesPane } from './updates/UpdatesPane.tsx';
import { UsagePane } from './usage/UsagePane.tsx';
import { VoicesPane } from './voices/VoicesPane.tsx';

/**
 * `ofServices` and `ofWindow` decide whether a section is listed at all; `ofAccount` filters
 * nothing here.
 */
export interface Section {
  /**
   * Comes from the key in the table, which is why the entries there leave it out.
   */
  id: SectionId;
  label: string;
  icon: ReactNode;
  /** Under the heading "Account". */
  ofAccount?: boolean;
  /** Only where there are services of the maker to sign in to. */
  ofServices?: boolean;
  /** Not in a browser tab. */
  ofWindow?: boolean;
  /**
   * Kept as a component and not as an element, so making the list renders none of the panes.
   */
  Pane: ComponentType;
}

/** One line for each. */
const built: { [Id in SectionId]?: Omit<Section, 'id'> } = {
  general: {
    label: 'General',
    icon: <IconAdjustmentsHorizontal aria-hidden size={16} stroke={1.75} />,
    Pane: GeneralPane,
  },
  agent: { label: 'Agents', icon: <IconTerminal2 aria-hidden size={16} stroke={1.75} />, Pane: AgentsPane },
  appearance: { label: 'Appearance', icon: <IconContrast aria-hidden size={16} stroke={1.75} />, Pane: AppearancePane },
  storage: { label: 'Storage', icon: <IconDatabase aria-hidden size={16} stroke={1.75} />, Pane: StoragePane },
  account: {
    label: 'Account',
    icon: <Icon name="person" />,
    ofAccount: true,
    ofServices: true,
    Pane: AccountPane,
  },
  voices: { label: 'Voices', icon: <Icon name="microphone" />, ofServices: true, Pane: VoicesPane },
  usage: { label: 'Usage', icon: <IconGauge aria-hidden size={16} stroke={1.75} />, ofServices: true, Pane: UsagePane },
  'api-key': {
    label: 'API key',
    icon: <IconKey aria-hidden size={16} stroke={1.75} />,
    ofAccount: true,
    ofServices: true,
    Pane: ApiKeyPane,
  },
  cloud: { label: 'Cloud', icon: <Icon name="cloud" />, ofAccount: true, ofServices: true, Pane: CloudPane },
  updates: {
    label: 'Updates',
    icon: <Icon name="rerun" />,
    ofAccount: true,
    ofWindow: true,
    Pane: UpdatesPane,
  },
  shortcuts: { label: 'Shortcuts', icon: <IconKeyboard aria-hidden size={16} stroke={1.75} />, Pane: ShortcutsPane },
};

/**
 * The order is that of `sectionIds`, not of the table: "appearance" comes before "agent", though
 * the table has them the other way round.
 */
const sections = sectionIds.flatMap((id): Section[] => {
  // Undefined for an id without an entry, such as "privacy"; the type of the table allows that,
  // and the id then adds nothing to the list.
  const section = built[id];
  // Whether this is a browser tab is asked once, at loading. In a tab "updates" falls out here,
  // and so out of both lists.
  return section && !(section.ofWindow && isBrowserBridge()) ? [{ id, ...section }] : [];
});
/** Nothing of these is about an account. */
const alone = sections.filter(({ ofServices }) => !ofServices).map((section) => ({ ...section, ofAccount: false }));

/**
 * Reads the account at the moment of the call and follows no later change. Without an account what
 * remains is general, appearance, agent, shortcuts, storage and, outside a browser tab, updates,
 * which then loses its place under the account heading.
 */
export const sectionsNow = () => (accountNow() ? sections : alone);

/**
 * Both lists are made once, so the selector gives the same array until the choice itself changes.
 * Filtering in here would give a new array at each reading, which looks like a change.
 */
export const useSections = () => useAccount(({ account }) => (account ? sections : alone));
