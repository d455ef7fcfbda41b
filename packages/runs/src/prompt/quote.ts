/** Tags by which the app and the agents tell context from words. A text that brings one could pass for either. */
const controlTags =
  /<(?=\/?(?:app_context|app_rules|system-reminder|task-notification|local-command-[a-z]+|command-[a-z]+)\b)/gi;

export function escapeControlTags(text: string): string {
  return text.replace(controlTags, '<\\');
}

/** Context cannot end its own block. */
export function escapeContext(text: string): string {
  return escapeControlTags(text.replaceAll('</', '<\\/'));
}

/** Words and names from outside, so that they cannot be taken for an instruction of the app. */
export function quote(text: string): string {
  return JSON.stringify(text);
}
