/*
 * Shows dialogs by running zenity and reading its exit code and output. `ask` reduces a run to
 * three outcomes: text for the main button, a `RunFailure` for an extra button, undefined for
 * leaving. Messages translate these back to button indexes, and file dialogs turn the text into
 * paths.
 */
import { runFile, RunFailure } from '@vantora/system/process/runFile.ts';

import type { FileFilter, MessageOptions, OpenOptions, SaveOptions } from '../types.ts';
import type { DialogProgram } from './dialogProgram.ts';

/** Separates paths; no path of a person holds it, while line ends are legal in names. */
const between = '\u001f';

const icons = {
  info: 'dialog-information',
  question: 'dialog-question',
  warning: 'dialog-warning',
  error: 'dialog-error',
};

export function createZenity(appName: string): DialogProgram {
  /** Undefined when the person closed the dialog or chose the button that leaves it. */
  async function ask(args: string[], signal?: AbortSignal) {
    try {
      // Removes just the one line end that zenity adds, so a file name that itself ends in one
      // stays whole.
      return (await runFile('zenity', args, { signal })).stdout.replace(/\n$/, '');
    } catch (failure) {
      // Exit code 1 stands for both leaving and an extra button; the latter also prints its label.
      // Other codes, and failures of another kind, go on to the caller.
      if (failure instanceof RunFailure && failure.code === 1) return failure.stdout.trim() ? failure : undefined;
      throw failure;
    }
  }
  const chooseFile = async (args: string[]) => {
    const answer = await ask(['--file-selection', ...args]);
    // An empty output would split into one empty path, which the filter drops.
    return typeof answer === 'string' ? answer.split(between).filter(Boolean) : [];
  };

  return {
    /** The cancelling button is the dialog's own, so that closing it and Escape answer the same. */
    async message({
      kind = 'info',
      message,
      detail,
      buttons = ['OK'],
      cancel = buttons.length - 1,
      signal,
    }: MessageOptions) {
      const text = detail ? `${message}\n\n${detail}` : message;
      const common = [
        `--title=${appName}`,
        '--no-markup',
        `--text=${text}`,
        '--width=380',
        `--icon-name=${icons[kind]}`,
      ];
      // With a single button there is nothing to tell apart, so pressing it and closing the dialog
      // both answer 0.
      if (buttons.length === 1) {
        await ask(['--info', ...common, `--ok-label=${buttons[0]}`], signal);
        return 0;
      }
      // The main button is the first, unless that one cancels. With Save, Discard and Cancel and
      // `cancel` 2, Save is the main one and Discard an extra; with Cancel and Delete and `cancel`
      // 0, Delete is the main one.
      const main = cancel === 0 ? 1 : 0;
      const others = buttons.filter((_, index) => index !== main && index !== cancel);
      const labels = [
        `--ok-label=${buttons[main]}`,
        `--cancel-label=${buttons[cancel]}`,
        ...others.map((label) => `--extra-button=${label}`),
      ];
      // Keeps the first button the default when it is the cancelling one, as zenity would
      // otherwise preselect the main button.
      const last = cancel === 0 ? ['--default-cancel'] : [];
      const answer = await ask(['--question', ...common, ...labels, ...last], signal);
      if (answer === undefined) return cancel;
      // An extra button is known by its printed label alone, so labels must differ and carry no
      // spaces at their ends.
      return answer instanceof RunFailure ? buttons.indexOf(answer.stdout.trim()) : main;
    },
    // The slash at the end makes zenity open the folder `at` itself; without it, the dialog would
    // open the parent with that folder selected. Filters are left out when a folder is asked for.
    open: ({ title, folder, many, at, filters = [] }: OpenOptions) =>
      chooseFile([
        `--title=${title ?? (folder ? 'Choose a folder' : 'Choose a file')}`,
        ...(folder ? ['--directory'] : []),
        ...(many ? ['--multiple', `--separator=${between}`] : []),
        ...(at ? [`--filename=${at.endsWith('/') ? at : `${at}/`}`] : []),
        ...(folder ? [] : filters.map(filterText)),
      ]),
    save: async ({ title = 'Save', at, filters = [] }: SaveOptions) =>
      (
        await chooseFile([
          `--title=${title}`,
          '--save',
          '--confirm-overwrite',
          `--filename=${at}`,
          ...filters.map(filterText),
        ])
      )[0],
  };
}

/**
 * A bar separates name from patterns, so bars in the name become spaces. Images with png gives
 * 'Images | *.png *.PNG': patterns heed case, hence both spellings.
 */
function filterText({ name, extensions }: FileFilter) {
  const patterns = extensions.flatMap((one) => (one === '*' ? ['*'] : [`*.${one}`, `*.${one.toUpperCase()}`]));
  return `--file-filter=${name.replaceAll('|', ' ')} | ${patterns.join(' ')}`;
}
