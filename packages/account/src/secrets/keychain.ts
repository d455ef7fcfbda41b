import { inStep } from '@vantora/system/reports/inStep.ts';
import { type Sealer, createSealer } from '@vantora/system/secrets/sealer.ts';

/** Keeps secrets for as long as nobody but the person can open them. */
export interface Keychain extends Pick<Sealer, 'seal' | 'open'> {
  /**
   * False where none runs: whoever reads the person's files could open what is sealed, and nothing is stored. Fails while
   * it is locked.
   */
  isAvailable: () => Promise<boolean>;
}

interface KeychainParts {
  /** The app's data folder. */
  folder: string;
  packaged?: boolean | undefined;
  env: NodeJS.ProcessEnv;
}

const plain: Keychain = {
  isAvailable: async () => true,
  seal: async (text) => Buffer.from(`k1:${Buffer.from(text).toString('base64')}`),
  open: async (sealed) => Buffer.from(Buffer.from(sealed).toString().slice(3), 'base64').toString(),
};

/** Tests, and copies that run from their sources, can do without the system's keychain. */
export function keychainFor({ env, folder, packaged = false }: KeychainParts): Keychain {
  if (!packaged && env.VANTORA_TEST_KEYCHAIN === '1') return plain;
  const { open, seal, usesKeychain } = createSealer({ folder, service: `Vantora ${folder}` });
  return {
    isAvailable: () => inStep('keychain', usesKeychain),
    seal: (text) => inStep('keychain', () => seal(text)),
    open: (sealed) => inStep('keychain', () => open(sealed)),
  };
}
