import { win32 } from 'node:path';

/** Full paths of the system's own programs, so that no other program of the same name is started. */
export function system32Tool(name: string, env: NodeJS.ProcessEnv = process.env): string {
  return win32.join(env.SystemRoot ?? 'C:\\Windows', 'System32', name);
}

export function windowsPowerShell(env: NodeJS.ProcessEnv = process.env): string {
  return system32Tool('WindowsPowerShell\\v1.0\\powershell.exe', env);
}
