/** Accelerators of the app's menu, such as "CommandOrControl+Shift+N". The page replays a menu command by its key. */
export const DEFAULT_MENU_KEYS = {
  undo: 'CommandOrControl+Z',
  redo: 'CommandOrControl+Shift+Z',
  redoAlt: 'CommandOrControl+Y',
  newProject: 'CommandOrControl+N',
  openFolder: 'CommandOrControl+O',
  findProject: 'CommandOrControl+P',
  back: 'CommandOrControl+[',
  forward: 'CommandOrControl+]',
  sidebar: 'CommandOrControl+B',
  settings: 'CommandOrControl+,',
};

export type MenuKeys = typeof DEFAULT_MENU_KEYS;

/** An empty key takes the accelerator away; anything that is no accelerator gives the default. */
const accelerator =
  /^$|^((CommandOrControl|Command|Control|Alt|Shift|AltGr|Super)\+)*([A-Z0-9]|F\d{1,2}|[^\sA-Za-z0-9]|([A-Z][a-z]+)+)$/;

export function menuKeysFrom(stored?: unknown): MenuKeys {
  const given = (typeof stored === 'object' && stored ? stored : {}) as Record<string, unknown>;
  const keys = { ...DEFAULT_MENU_KEYS };
  for (const name of Object.keys(keys) as (keyof MenuKeys)[]) {
    const key = given[name];
    if (typeof key === 'string' && accelerator.test(key)) keys[name] = key;
  }
  return keys;
}

export function acceleratorField(key: string): { accelerator?: string } {
  return key ? { accelerator: key } : {};
}
