/** The programs that a shell line runs, each with its arguments: "cd a && X=1 /bin/ls -l | sort" → cd, ls, sort. */
function splitShellCommands(line: string): string[][] {
  return line
    .replace(/<<-?\s*(['"]?)\w+\1[\s\S]*$/, '')
    .split(/\n|&&|\|\||;|\|/)
    .map((piece) => piece.replace(/#.*$/, '').trim())
    .filter(Boolean)
    .map((piece) => (piece.match(/"[^"]*"|'[^']*'|\S+/g) ?? []).map((word) => word.replaceAll(/^["']|["']$/g, '')))
    .map((words) => {
      const [program = '', ...rest] = words.slice(words.findIndex((word) => !/^\w+=/.test(word)));
      return [program.slice(program.lastIndexOf('/') + 1), ...rest];
    });
}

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

/** Words for a command line that calls the app's own tool; nothing for others. */
export function appToolWords(command: string): [now: string, done: string] | undefined {
  const call = splitShellCommands(command).find(([program]) => program === 'vantora');
  return call && toolActivity[call[1] ?? ''];
}
