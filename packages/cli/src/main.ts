/** The `vantora` command. */
import { isAppStep, runAppStep } from './appStep.ts';

const [step = '', ...rest] = process.argv.slice(2);
const asksForHelp = rest.some((arg) => arg === '--help' || arg === '-h');

// An agent waits for each of its commands: what the app does needs nothing of the others loaded.
if (isAppStep(step) && !asksForHelp) process.exitCode = await runAppStep(step, rest);
else await import('./commandLine.ts');
