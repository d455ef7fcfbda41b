import { win32 } from 'node:path';

/** By their full path, so that no program of the same name takes their place. */
export function system32Tool(name: string, env: NodeJS.ProcessEnv = process.env): string {
  return win32.join(env.SystemRoot ?? 'C:\\Windows', 'System32', name);
}

export function windowsPowerShell(env: NodeJS.ProcessEnv = process.env): string {
  return system32Tool('WindowsPowerShell\\v1.0\\powershell.exe', env);
}
