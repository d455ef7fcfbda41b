/*
 * Turns the app's menu items into the shapes of the dbusmenu protocol. `listItems` fixes the
 * numbering, `layoutOf` builds the tree with those numbers, and `propertiesOf` describes a single
 * item for both the tree and separate queries.
 */
import { menuKey } from '../menus/menuKey.ts';
import type { MenuItem } from '../types.ts';

/** `[signature, value]`, as the bus carries values of any type. */
type Variant = [string, unknown];
type Layout = [id: number, properties: [string, Variant][], children: Variant[]];

/** Items are named by their place in this list, counted from 1; 0 is the menu itself. */
export function listItems(items: MenuItem[]): MenuItem[] {
  // Parents come before their children: File with Open and Save, followed by Quit, gives File 1,
  // Open 2, Save 3 and Quit 4.
  return items.flatMap((item) => [item, ...listItems(item.items ?? [])]);
}

/**
 * `all` must hold the very objects found in `items`, because `indexOf` compares by identity. A
 * copied item would not be found and would get id 0, that of the menu itself.
 */
export function layoutOf(items: MenuItem[], all: MenuItem[], id = 0, own?: MenuItem): Layout {
  const children = items.map((item): Variant => [
    '(ia{sv}av)',
    layoutOf(item.items ?? [], all, all.indexOf(item) + 1, item),
  ]);
  return [
    id,
    [
      ...(own ? propertiesOf(own) : []),
      ...(children.length ? [['children-display', ['s', 'submenu']] as [string, Variant]] : []),
    ],
    children,
  ];
}

export function propertiesOf(item: MenuItem): [string, Variant][] {
  const properties: Record<string, Variant> = {
    visible: ['b', item.visible !== false],
    enabled: ['b', item.enabled !== false && item.kind !== 'header'],
  };
  if (item.kind === 'separator') properties.type = ['s', 'separator'];
  // A single underscore marks the letter to press.
  else properties.label = ['s', (item.label ?? '').replaceAll('_', '__')];
  if (item.kind === 'checkbox' || item.kind === 'radio') {
    properties['toggle-type'] = ['s', item.kind === 'radio' ? 'radio' : 'checkmark'];
    properties['toggle-state'] = ['i', item.checked ? 1 : 0];
  }
  if (item.icon) properties['icon-data'] = ['ay', Buffer.from(item.icon)];
  // The protocol wants a list of key combinations, each a list of words, and has no word for
  // Command. 'Command+S' from `menuKey` would become [['Control', 'S']].
  if (item.key)
    properties.shortcut = [
      'aas',
      [
        menuKey(item.key)
          .split('+')
          .map((word) => (word === 'Command' ? 'Control' : word)),
      ],
    ];
  return Object.entries(properties);
}
