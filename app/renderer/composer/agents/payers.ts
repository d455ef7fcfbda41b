/** Who pays for an agent's work, by the names that the main process gives. */
const words: Record<string, string> = {
  auto: 'Your plan, if you have one',
  login: 'Your sign-in',
  entered: 'A key you enter',
  shell: 'The key of your terminal',
};

export const payerWords = (choice: string): string => words[choice] ?? choice;
