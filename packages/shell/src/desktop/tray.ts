/*
 * Puts an icon with a menu into the panel of a Linux desktop by offering two objects on the
 * message bus, one for the icon and one for its menu. The panel calls these objects for
 * properties, layout and clicks, and the handlers answer from the current `tray` and its flattened
 * `items`. Changes go the other way: `update` and `setVisible` first store the new state and then
 * send a signal, upon which the panel asks again. Both objects must be on offer before the icon is
 * registered with the watcher.
 */
import { openPicture } from '@vantora/system/pictures/openPicture.ts';
import { Refusal } from '@vantora/studio-contracts/refusal.ts';

import type { Tray, TrayIcon } from '../types.ts';
import type { BusInterface, MessageBus } from './messageBus.ts';
import { layoutOf, listItems, propertiesOf } from './trayMenu.ts';

const watcher = {
  destination: 'org.kde.StatusNotifierWatcher',
  path: '/StatusNotifierWatcher',
  interface: 'org.kde.StatusNotifierWatcher',
};
const iconPath = '/StatusNotifierItem';
const menuPath = '/Menu';

/**
 * Methods map to their argument and answer signatures, signals to the signature of their
 * arguments, properties to that of their value. The handlers given to `offer` must return values
 * of these shapes.
 */
const iconInterface: BusInterface = {
  name: 'org.kde.StatusNotifierItem',
  methods: { Activate: ['ii', ''], SecondaryActivate: ['ii', ''], ContextMenu: ['ii', ''], Scroll: ['is', ''] },
  signals: { NewIcon: [''], NewStatus: ['s'], NewToolTip: [''] },
  properties: {
    Category: 's',
    Id: 's',
    Title: 's',
    Status: 's',
    IconName: 's',
    IconPixmap: 'a(iiay)',
    ToolTip: '(sa(iiay)ss)',
    ItemIsMenu: 'b',
    Menu: 'o',
  },
};
const menuInterface: BusInterface = {
  name: 'com.canonical.dbusmenu',
  methods: {
    GetLayout: ['iias', 'u(ia{sv}av)'],
    GetGroupProperties: ['aias', 'a(ia{sv})'],
    GetProperty: ['is', 'v'],
    Event: ['isvu', ''],
    EventGroup: ['a(isvu)', 'ai'],
    AboutToShow: ['i', 'b'],
    AboutToShowGroup: ['ai', 'aiai'],
  },
  signals: { LayoutUpdated: ['ui'] },
  properties: { Version: 'u', Status: 's', TextDirection: 's', IconThemePath: 'as' },
};

/** Whether a panel of this desktop shows such icons. */
export async function hasTray(bus: MessageBus | undefined): Promise<boolean> {
  // Properties are read through the standard Properties interface at the watcher's own address,
  // with the watcher's interface passed as an argument.
  const properties = { ...watcher, interface: 'org.freedesktop.DBus.Properties' };
  return bus
    ? bus.call(properties, 'Get', 'ss', [watcher.interface, 'IsStatusNotifierHostRegistered']).then(
        () => true,
        () => false,
      )
    : false;
}

/** `bus` belongs to the icon alone: closing it takes the icon away. */
export async function showTray(bus: MessageBus | undefined, appName: string, first: Tray): Promise<TrayIcon> {
  if (!bus) throw new Refusal('This desktop has no place for an icon beside the clock.');
  let tray = first;
  // An item's id is its index here plus one. `items` must be rebuilt whenever `tray.items`
  // changes, or ids would lead to the wrong items.
  let items = listItems(tray.items);
  let revision = 1;

  // Stays the same object for the life of the icon: `update` and `setVisible` change its fields in
  // place before they signal.
  const icon = {
    Category: 'ApplicationStatus',
    Id: appName,
    Title: appName,
    Status: 'Active',
    IconName: '',
    IconPixmap: await pixmap(tray.icon),
    ToolTip: ['', [], tray.tooltip, ''],
    ItemIsMenu: !tray.click,
    Menu: menuPath,
    // Reads `tray` at the time of the click, so a handler passed to `update` later is the one that
    // runs.
    Activate: () => tray.click?.(),
    SecondaryActivate: () => {},
    ContextMenu: () => {},
    Scroll: () => {},
  };
  const hearEvent = (id: number, event: string) => {
    // Id 0, the menu itself, looks up index -1 and finds nothing, as does an id beyond the list. A
    // disabled item is skipped even if the panel reports a click on it.
    const item = event === 'clicked' ? items[id - 1] : undefined;
    if (item && item.enabled !== false) item.pick?.(undefined);
  };
  bus.offer(iconPath, iconInterface, icon);
  bus.offer(menuPath, menuInterface, {
    Version: 3,
    Status: 'normal',
    TextDirection: 'ltr',
    IconThemePath: [],
    GetLayout(parent: number) {
      // For parent 0 there is no `own`, so the layout starts from the top-level items. The depth
      // and the property names that the panel also sends are not used: it gets the whole subtree.
      const own = items[parent - 1];
      return [revision, layoutOf(own ? (own.items ?? []) : tray.items, items, parent, own)];
    },
    // An empty list of ids asks for the properties of every item; ids without an item are left out
    // of the answer.
    GetGroupProperties: (ids: number[]) =>
      (ids.length ? ids : items.map((_, index) => index + 1)).flatMap((id) =>
        items[id - 1] ? [[id, propertiesOf(items[id - 1]!)]] : [],
      ),
    // A property that the item does not carry is answered with an empty string, since the call has
    // to return some variant.
    GetProperty: (id: number, name: string) =>
      propertiesOf(items[id - 1] ?? {}).find(([key]) => key === name)?.[1] ?? ['s', ''],
    Event: hearEvent,
    EventGroup(events: [number, string][]) {
      for (const [id, event] of events) hearEvent(id, event);
      return [];
    },
    AboutToShow(id: number) {
      // Gives the app the chance to refresh the menu just before it opens. If it calls `update`
      // with items, LayoutUpdated brings the news.
      if (id === 0) tray.opening?.();
      return false; // an update tells of itself
    },
    AboutToShowGroup(ids: number[]) {
      if (ids.includes(0)) tray.opening?.();
      return [[], []];
    },
  });
  const name = `org.kde.StatusNotifierItem-${process.pid}-1`;
  // The name must be owned before the watcher hears of it, because the panel uses it to reach the
  // two objects.
  await bus.own(name);
  await bus.call(watcher, 'RegisterStatusNotifierItem', 's', [name]);

  return {
    async update(change) {
      tray = { ...tray, ...change };
      if (change.items) {
        items = listItems(tray.items);
        // The revision rises before it is sent, so it matches what `GetLayout` answers next. The 0
        // names the root: the whole menu is to be read again, as ids may have shifted.
        bus.signal(menuPath, menuInterface.name, 'LayoutUpdated', 'ui', [++revision, 0]);
      }
      if (change.tooltip !== undefined) {
        icon.ToolTip = ['', [], tray.tooltip, ''];
        bus.signal(iconPath, iconInterface.name, 'NewToolTip');
      }
      if (change.icon) {
        // The signal waits for the new pixels; sent earlier, it would make the panel fetch the old
        // ones.
        icon.IconPixmap = await pixmap(tray.icon);
        bus.signal(iconPath, iconInterface.name, 'NewIcon');
      }
    },
    setVisible(visible) {
      icon.Status = visible ? 'Active' : 'Passive';
      bus.signal(iconPath, iconInterface.name, 'NewStatus', 's', [icon.Status]);
    },
    remove: () => bus.close(),
  };
}

/** Panels want the bytes as alpha, red, green, blue. */
async function pixmap(png: Uint8Array) {
  // The picture keeps its proportions, so a 100 by 50 one becomes 48 by 24, and the size in the
  // answer must come from `info`. `ensureAlpha` supplies the fourth byte that the loop below
  // relies on.
  const { data, info } = await (
    await openPicture(png)
  )
    .resize(48, 48, { fit: 'inside' })
    .ensureAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true });
  // Moves alpha from the last byte to the first. The bytes 11 22 33 80 read as 0x11223380; shifted
  // right they give 0x00112233, and with alpha on top 0x80112233. The final `>>> 0` makes the
  // number unsigned again, because `writeUInt32BE` rejects negative ones.
  for (let at = 0; at < data.length; at += 4)
    data.writeUInt32BE(((data.readUInt32BE(at) >>> 8) | (data[at + 3]! << 24)) >>> 0, at);
  return [[info.width, info.height, data]];
}
