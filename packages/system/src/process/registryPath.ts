import { RunFailure, runFile } from './runFile.ts';
import { windowsPowerShell } from './windowsTools.ts';

const keys = ['HKLM\\SYSTEM\\CurrentControlSet\\Control\\Session Manager\\Environment', 'HKCU\\Environment'];

/**
 * The Path that Windows gives a program started now: the machine's, then the person's. The app's own is that of its
 * launch, and lacks what has been installed since.
 */
export async function readRegistryPath(timeoutMs: number, run = runFile, env = process.env): Promise<string> {
  const read = async (key: string) => {
    // `reg` prints in the console's code page, which cannot hold every name.
    const command = `[Console]::OutputEncoding = [Text.Encoding]::UTF8; & "$env:SystemRoot\\System32\\reg.exe" query '${key}' /v Path; exit $LASTEXITCODE`;
    try {
      const { stdout } = await run(windowsPowerShell(env), ['-NoProfile', '-NonInteractive', '-Command', command], {
        timeoutMs,
      });
      return expand(/^\s*Path\s+REG_(?:EXPAND_)?SZ[ \t]+(.*)$/im.exec(stdout)?.[1]?.trimEnd() ?? '', env);
    } catch (failure) {
      if (failure instanceof RunFailure && failure.code === 1) return ''; // there is no such value
      throw failure;
    }
  };
  return (await Promise.all(keys.map(read))).join(';');
}

function expand(text: string, env: NodeJS.ProcessEnv): string {
  const valueOf = (name: string) => Object.entries(env).find(([key]) => key.toUpperCase() === name.toUpperCase())?.[1];
  return text.replace(/%([^%;]+)%/g, (written, name: string) => valueOf(name) ?? written);
}
