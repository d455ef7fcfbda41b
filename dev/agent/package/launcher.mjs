// In place of the app's agent package: what the app asks of its launcher, with the stand-in behind it.
import { spawn } from 'node:child_process';
import { fileURLToPath } from 'node:url';

export const readRun = (env) => JSON.parse(env.VNA_AGENT_RUN);

export const launchArguments = (run) => ({
  appendSystemPrompt: `You work with the profile ${run.profile}.`,
  settings: { standInProfile: true },
  hostNames: { 'preview.frame': 'look_at_frame' },
});

if (!globalThis[Symbol.for('vantora.launcher.importedByApp')]) {
  const rest = process.argv.slice(process.argv.indexOf('--') + 1);
  const ownAgent = fileURLToPath(new URL('../bin/quor', import.meta.url));
  const [program, ...args] = readRun(process.env).llm ? [ownAgent, ...process.argv.slice(3)] : rest;
  spawn(program, args, { stdio: 'inherit' }).on('exit', (code) => process.exit(code ?? 1));
}
