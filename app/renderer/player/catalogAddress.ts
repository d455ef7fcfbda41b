/** The item's picture. `key`: the state of the item that it is of. */
export const catalogStillAddress = (name: string, key: string): string =>
  `/catalog/${encodeURIComponent(name)}/still.png?k=${encodeURIComponent(key)}`;

/** The page that plays the item. */
export const catalogAddress = (name: string): string => `/catalog/${encodeURIComponent(name)}/preview`;
