import { Refusal } from '@vantora/studio-contracts/refusal.ts';
import { appendFile } from 'node:fs/promises';

export interface OpenExternalParts {
  /** Hands the address to the person's browser. */
  open: (address: string) => Promise<void>;
  env: NodeJS.ProcessEnv;
}

const settingsPages = ['x-apple.systempreferences:', 'ms-settings:'];

/** An address can start any program that is registered for its scheme, so only these leave. */
function mayLeave(address: string): boolean {
  if (!URL.canParse(address)) return false;
  const { protocol, hostname } = new URL(address);
  if (protocol === 'http:') return ['127.0.0.1', 'localhost', '[::1]'].includes(hostname);
  return protocol === 'https:' || settingsPages.includes(protocol);
}

export function createOpenExternal({ open, env }: OpenExternalParts) {
  let usesDevServices = () => false;
  const openExternal = async (address: string): Promise<void> => {
    if (!mayLeave(address)) throw new Refusal('This link cannot be opened, because it is no web page.');
    const file = usesDevServices() ? env.VANTORA_DESKTOP_OPEN_URL_FILE?.trim() : undefined;
    await (file ? appendFile(file, `${address}\n`) : open(address));
  };
  /** Only against the development services may a test have addresses written to a file instead. */
  const setDevBackend = (test: () => boolean) => void (usesDevServices = test);
  return Object.assign(openExternal, { setDevBackend });
}

export type OpenExternal = ReturnType<typeof createOpenExternal>;
