/*
 * Turns the words of a request into something that an agent would do, and answers its last words.
 * Play tries its patterns from top to bottom and the first that fits decides, so their order is
 * part of the behaviour. Steps that should be seen go through `voice.use`, which gets the tool's
 * name, its input and the action itself. Pauses take the stage's signal, so an abort ends a scene
 * by an error that play lets through to its caller.
 */
import { spawn } from 'node:child_process';
import { copyFile, mkdir, readFile, readdir, writeFile } from 'node:fs/promises';
import { dirname, join, relative } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { solveLesson } from '../lessons/solveLesson.ts';
import { putWordsBack, restyle } from './restyle.ts';
import { callTool, listTools } from './tools.ts';
import type { Question, Voice } from './voices/voice.ts';

export interface Stage {
  /**
   * Shared by all steps of a turn. Play also writes to it: `listens` while a correction may come,
   * `deaf` for a stubborn hang.
   */
  voice: Voice;
  project: string;
  /** It was asked to stop. */
  signal?: AbortSignal;
}

/**
 * Takes three or six digits and nothing between: the `\b` keeps `#ffaa` from being read as `#ffa`.
 * The names count only as whole words, so `bored` is not red.
 */
const colours = /#[\da-f]{6}\b|#[\da-f]{3}\b|\b(?:red|green|blue|yellow|white|black|orange|purple|pink|gold)\b/i;
/**
 * Files with these endings are written as text, each in a step of its own. All others count as
 * media and are copied unread.
 */
const text = /\.(?:html|json|css|js|md|txt)$/;

/** Plays what the words ask for; answers the agent's last words. */
export async function play(words: string, stage: Stage): Promise<string> {
  // The app shows it a picture and what a click on it may mean: it takes the second reading.
  if (words.includes('The person clicked at')) return '{"choice":"B","label":"thing"}';

  const { voice } = stage;
  if (words.includes('Write down how to do again')) {
    const steps = ['Gather the pictures and the sound', 'Write one scene for each', 'End on the name'];
    return JSON.stringify({ name: 'Morning film', steps, tools: [] });
  }
  // Counted in tenths of a second: `slow` waits for 5 seconds, `until corrected` without end, and
  // anything else not at all.
  const tenths = /\buntil corrected\b/i.test(words) ? Infinity : /\bslow\b/i.test(words) ? 50 : 0;
  voice.listens = tenths > 0;
  const isStuck = /\b(?:hang|stubborn)\b/i.test(words);
  voice.think('Looking at the project first.');
  // "say `hi`, then hang" plays the first part and then hangs. Only a request that gets stuck is
  // split; in others the words stay whole.
  const before = /^(.+), then /s.exec(words)?.[1];
  if (before && isStuck) await play(before, stage);
  // Comes after the first part, because that call to play sets the same field.
  voice.deaf = /\bstubborn\b/i.test(words);
  if (isStuck) await hang(stage);
  for (let tenth = 0; tenth < tenths; tenth += 1) {
    await wait(100, undefined, { signal: stage.signal });
    // A correction starts play anew with its own words, and the rest of the first request is
    // dropped. Voices without this method just wait until the time is up.
    const correction = voice.correction?.();
    if (correction) return play(correction, stage);
  }
  voice.listens = false;
  if (/\btour\b/i.test(words)) return tour(stage);
  const seconds = /\bstream (\d+)/i.exec(words)?.[1];
  if (seconds) return stream(Number(seconds), stage);
  const answer = /\bsay `([^`]+)`/.exec(words)?.[1];
  if (answer) return answer;
  const film = /\bfilm (launch|frames|talk)\b/.exec(words)?.[1];
  if (film) return writeFilm(film, stage);
  if (/\bsolve the lesson\b/i.test(words)) return solve(stage);
  // The JSON reaches to the last brace on the line, so nested objects are kept whole. Without any,
  // useTool takes an empty object.
  const call = /\bcall ([\w.]+)\s*(\{.*\})?/.exec(words);
  if (call) return useTool(call[1]!, call[2], stage);
  const command = /\brun `([^`]+)`/.exec(words)?.[1];
  if (command) return runCommand(command, stage);
  // Puts the faulty script in before `</body>`. A later request about errors takes the very same
  // string out again.
  if (/\bbreak\b/i.test(words)) return editPage(stage, (page) => page.replace('</body>', `${mistake}</body>`));
  const style = /\b(carelessly )?restyle "([^"]+)"/i.exec(words);
  if (style) return restyle(style[2]!, style[1] !== undefined, stage.project);
  if (words.includes('The person agreed to a new look')) return putWordsBack(stage.project);
  if (/errors your change brought in|problems? the check found/.test(words))
    return editPage(stage, (page) => page.replace(mistake, ''));
  if (/\blist tools\b/i.test(words)) return `Tools: ${(await listTools()).join(', ')}`;
  if (/\bask three\b/i.test(words)) {
    const [one, some, secret = ''] = await ask(voice, [
      look,
      { header: 'Shapes', question: 'Which shapes do you need?', options: ['Wide', 'Tall', 'Square'], multiple: true },
      { header: 'Code', question: 'What is the code on the last card?', options: [], secret: true },
    ]);
    // Tells only the length of the code, so the secret itself does not get into the reply.
    return `${one}; ${some}; a code of ${secret.length} characters.`;
  }
  if (/\bask\b/i.test(words)) return askForLook(stage);
  // Tried before the colours, so that `title "Red sky"` changes the words and not the colour.
  const title = /title ["“]([^"”]+)["”]/i.exec(words)?.[1];
  if (title) {
    await editHeading(stage, (tag) => tag.replace(/>[^<]*</, `>${title}<`));
    return `The title says “${title}” now.`;
  }
  const colour = colours.exec(words)?.[0];
  if (colour) {
    // An old style goes first, so that there are never two. Then `$&` repeats the tag's start:
    // `<h1 class="a">Hi<` becomes `<h1 style="color: red" class="a">Hi<`.
    await editHeading(stage, (tag) =>
      tag.replace(/ style="[^"]*"/, '').replace(/^<\w+/, `$& style="color: ${colour}"`),
    );
    return `The title is ${colour} now.`;
  }
  return `You said: ${words.trim()}`;
}

const look: Question = { header: 'Look', question: 'Which look do you want?', options: ['Warm', 'Cold'] };

/** In the agent's own way where that can hold the questions, else through the app's tool. */
async function ask(voice: Voice, questions: Question[]): Promise<string[]> {
  // One secret question is enough to send the whole set through the app's tool.
  if (voice.ask && !questions.some(({ secret }) => secret)) return voice.ask(questions);
  // The header serves as the id by which the answer is found again, so headers must differ within
  // a set.
  const asked = questions.map(({ options, ...question }) => ({
    ...question,
    id: question.header,
    choices: options.map((label) => ({ id: label, label, detail: `${label} it is` })),
  }));
  // The listed name may have a prefix, so only its end is compared. The fixed name is used if none
  // fits.
  const tool = (await listTools()).find((name) => name.endsWith('sendMessage')) ?? 'app.sendMessage';
  const [{ text: said }] = JSON.parse(await callTool(tool, { questions: asked })) as [{ text: string }];
  // Looks in the answer's text for the id and the list behind it: `"Shapes": ["Wide","Tall"]`
  // becomes `Wide, Tall`. A question without an answer gives an empty string, so the places still
  // match the questions.
  const given = (id: string) => new RegExp(String.raw`"${id}":\s*(\[[^\]]*\])`).exec(said)?.[1] ?? '[]';
  return asked.map(({ id }) => (JSON.parse(given(id)) as string[]).join(', '));
}

async function askForLook(stage: Stage) {
  const [answer] = await ask(stage.voice, [look]);
  await editHeading(stage, (tag) => tag.replace(/>[^<]*</, `>${answer}<`));
  return `It is ${answer} now.`;
}

/** A bit of everything that a card can show. */
async function tour(stage: Stage) {
  await runCommand('echo fine', stage);
  await stage.voice.use({ name: 'Bash', input: { command: 'ls nowhere' } }, () =>
    Promise.reject(new Error('No such folder')),
  );
  return askForLook(stage);
}

/** Thirty times a second it says what time it is, so that the way to the screen can be measured. */
async function stream(seconds: number, { signal, voice }: Stage) {
  // The time is checked before each sentence, so 0 seconds say nothing. An abort rejects the wait
  // and ends the loop early.
  for (const end = Date.now() + seconds * 1000; Date.now() < end;) {
    voice.say(`The boat is still out there, and it is ${Date.now()} now.`);
    await wait(33, undefined, { signal });
  }
  return 'That was all.';
}

const mistake = '<script>const const;</script>';

/**
 * Writes straight to the file without `voice.use`, so the voice is told of no step, unlike with
 * editHeading.
 */
async function editPage({ project }: Stage, change: (page: string) => string) {
  const file = join(project, 'index.html');
  await writeFile(file, change(await readFile(file, 'utf8')));
  return 'Done.';
}

/** In a shell, with the variables that the agent was given. */
async function runCommand(command: string, { voice, project }: Stage) {
  let said = '';
  await voice.use({ name: 'Bash', input: { command } }, async () => {
    const shell = spawn('/bin/sh', ['-c', `${command} 2>&1`], { cwd: project, stdio: ['ignore', 'pipe', 'inherit'] });
    // Reads until the output closes. The exit code is not looked at, so a command that fails gives
    // back its output like any other.
    for await (const piece of shell.stdout) said += String(piece);
    return said;
  });
  return said;
}

/** The first heading of the film, from its opening tag to the next. */
async function editHeading({ voice, project }: Stage, change: (tag: string) => string) {
  const file = join(project, 'index.html');
  const page = await readFile(file, 'utf8');
  // Ends at the next `<`, so in `<h1>Hi <b>you</b></h1>` only `<h1>Hi <` is changed. An h2 or a p
  // counts too if it comes first in the page.
  const old = /<(?:h1|h2|p)\b[^>]*>[^<]*</.exec(page)?.[0];
  if (!old) throw new Error('index.html has no heading.');
  const next = change(old);
  voice.say('I change the heading.');
  await voice.use({ name: 'Edit', input: { file_path: file, old_string: old, new_string: next } }, async () => {
    // The new text comes from a function because `replace` would read a `$&` or `$1` in a plain
    // string as a pattern.
    await writeFile(
      file,
      page.replace(old, () => next),
    );
    return `The file ${file} has been updated.`;
  });
}

async function writeFilm(name: string, { voice, project }: Stage) {
  const source = fileURLToPath(new URL(`../films/${name}`, import.meta.url));
  const entries = await readdir(source, { recursive: true, withFileTypes: true });
  // Paths are relative to the film's folder, so that its subfolders come out the same in the
  // project.
  const files = entries
    .filter((entry) => entry.isFile())
    .map((entry) => relative(source, join(entry.parentPath, entry.name)));
  const media = files.filter((file) => !text.test(file));
  voice.say('I write the film, scene by scene.');
  await voice.use(
    { name: 'Bash', input: { command: `cp ${media.join(' ')} .`, description: 'Bring in media' } },
    async () => {
      // The `cp` command above is only what the voice gets to show; the copying is done here, and
      // makes the folders as it goes.
      for (const file of media) {
        await mkdir(dirname(join(project, file)), { recursive: true });
        await copyFile(join(source, file), join(project, file));
      }
      return `${media.length} files`;
    },
  );
  // The page comes last: it shows the others.
  const pages = files
    .filter((file) => text.test(file) && file !== 'project.json')
    .sort((a, b) => Number(a === 'index.html') - Number(b === 'index.html'));
  // One after the other, since the order set above would be lost if they were written at once.
  for (const file of pages) {
    const target = join(project, file);
    const content = await readFile(join(source, file), 'utf8');
    await voice.use({ name: 'Write', input: { file_path: target, content } }, async () => {
      await mkdir(dirname(target), { recursive: true });
      await writeFile(target, content);
      return `File created at ${target}`;
    });
  }
  return 'The film is there. Play it and tell me what to change.';
}

/** What the lesson of the project asks for, whatever the words of the request were. */
async function solve({ project, voice }: Stage) {
  // A project without this note makes the read fail, and the turn ends with that error.
  const note = await readFile(join(project, '.vantora/lesson.json'), 'utf8');
  const { lessonId } = JSON.parse(note) as { lessonId: string };
  const file = join(project, 'index.html');
  const content = solveLesson(lessonId, await readFile(file, 'utf8'));
  await voice.use({ name: 'Write', input: { file_path: file, content } }, async () => {
    await writeFile(file, content);
    return `The file ${file} has been updated.`;
  });
  return 'It is as you wanted it. Play it and tell me what to change.';
}

/**
 * The voice gets the name with its prefix, callTool the bare one. The JSON is parsed first, so a
 * broken one throws before any step is shown.
 */
async function useTool(tool: string, json = '{}', { voice }: Stage) {
  let said = '';
  const input = JSON.parse(json) as Record<string, unknown>;
  await voice.use({ name: `mcp__vna_media__${tool}`, input }, async () => (said = await callTool(tool, input)));
  return said;
}

/** Never comes back. A stubborn one has a grandchild that is as deaf as itself. */
async function hang({ signal: stop, voice }: Stage): Promise<never> {
  // Empty handlers replace Node's default of ending on these signals. The shell puts a second
  // shell in the background, and both ignore the same signals, so ending this process leaves them
  // running.
  if (voice.deaf) {
    for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP'] as const) process.on(signal, () => {});
    const deaf = "trap '' TERM INT HUP; while :; do sleep 1; done";
    spawn('/bin/sh', ['-c', `/bin/sh -c "${deaf}" & ${deaf}`], { stdio: 'ignore' });
  }
  // An abort rejects the wait, and that error is the only way out of the loop.
  for (;;) await wait(1000, undefined, { signal: stop });
}
