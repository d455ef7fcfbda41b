import { realpathSync } from 'node:fs';
import { isAbsolute, sep } from 'node:path';

const real = (path: string) => {
  try {
    return realpathSync(path);
  } catch {
    return path;
  }
};

/**
 * The single file that this copy runs from. Programs inherit its name: started from a terminal inside another AppImage, the
 * app would take that program for itself, and replace it. So it counts only while this program lies in what it has mounted.
 */
export function ownAppImage(env: NodeJS.ProcessEnv = process.env, program = process.execPath): string | undefined {
  const { APPDIR, APPIMAGE } = env;
  if (process.platform !== 'linux' || !APPIMAGE || !APPDIR || !isAbsolute(APPIMAGE) || !isAbsolute(APPDIR))
    return undefined;
  return real(program).startsWith(real(APPDIR) + sep) ? APPIMAGE : undefined;
}
