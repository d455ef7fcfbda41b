import { commandWords } from '@vantora/studio-contracts/runs/commandWords.ts';

/** What the app's own tool does, by its subcommand: while it runs, and after. */
const toolActivity: Record<string, [now: string, done: string]> = {
  check: ['Checking the video', 'Checked the video'],
  lint: ['Checking the video', 'Checked the video'],
  validate: ['Checking the video', 'Checked the video'],
  inspect: ['Checking the video', 'Checked the video'],
  snapshot: ['Rendering a still', 'Rendered a still'],
  render: ['Rendering the video', 'Rendered the video'],
  timeline: ['Reading the timeline', 'Read the timeline'],
  preview: ['Opening the preview', 'Opened the preview'],
  history: ['Saving an undo point', 'Saved an undo point'],
  feedback: ['Sending feedback', 'Sent feedback'],
  usage: ['Reading how Vantora works', 'Read how Vantora works'],
  docs: ['Reading how Vantora works', 'Read how Vantora works'],
  beats: ['Finding the beats', 'Found the beats'],
  keyframes: ['Reading the keyframes', 'Read the keyframes'],
  transcribe: ['Transcribing the audio', 'Transcribed the audio'],
  tts: ['Making the voice', 'Made the voice'],
  capture: ['Capturing the site', 'Captured the site'],
  add: ['Adding a block', 'Added a block'],
  catalog: ['Browsing the blocks', 'Browsed the blocks'],
};

/** They run what follows them; projects and agents call the tool through each. */
const starters = new Set(['npx', 'time', 'timeout']);

/** Words for a command line that calls the app's own tool; nothing for others. */
export function appToolWords(command: string): [now: string, done: string] | undefined {
  for (const words of commandWords(command)) {
    const place = words.findIndex((word) => /(?:^|\/)vantora(?:@|$)/.test(word));
    if (place === 0 || (place > 0 && starters.has(words[0]!))) return toolActivity[words[place + 1] ?? ''];
  }
  return undefined;
}
