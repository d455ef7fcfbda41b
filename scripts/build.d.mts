/** Each answers the folder that it has built. */
export function buildPrograms(): Promise<string>;
export function buildPages(): Promise<string>;
