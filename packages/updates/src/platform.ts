import { findProgram } from '@vantora/system/process/findProgram.ts';
import type { InstallStep } from './install/installStep.ts';
import { installAppImage } from './linux/installAppImage.ts';
import { createDebInstall } from './linux/installDeb.ts';
import { ownAppImage } from './linux/ownAppImage.ts';

/** How this copy comes to a new build. */
export interface UpdatePlatform {
  /** Its download in a release. */
  key: string;
  /** What an install replaces. */
  dest: string;
  /** Without it the browser fetches the new build, and the person installs it. */
  install?: InstallStep;
  /** Its install asks for a password: only when the person has pressed for it. */
  asksPassword?: true;
}

export interface CopyFacts {
  /** The system's package manager has installed it. */
  deb: boolean;
  /** For packages on their way into the system. */
  folder: string;
}

/** Nothing for a copy that no update could replace. */
export function platformOf({ deb, folder }: CopyFacts, env = process.env): UpdatePlatform | undefined {
  const { arch, execPath: dest, platform } = process;
  if (platform === 'win32') return { key: 'windows', dest };
  if (platform !== 'linux') return { key: arch, dest };
  const image = ownAppImage(env);
  if (image) return { key: 'linux', dest: image, install: installAppImage };
  if (!deb) return undefined;
  const pkexec = findProgram('pkexec', env);
  const install = pkexec && createDebInstall({ folder, pkexec });
  return { key: 'deb', dest, ...(install && { install, asksPassword: true as const }) };
}
