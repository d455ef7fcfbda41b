import { readFileSync, readdirSync } from 'node:fs';
import { join, relative } from 'node:path';
import { fileURLToPath } from 'node:url';
import { type ModelRequest, searchTool } from './request.ts';

export interface Call {
  name: string;
  input?: object;
  /** For a tool that takes free text. */
  raw?: string;
}

/** What the model answers at one step: words, a call of a tool, or trouble. */
export type Move =
  | { text?: string; call?: Call }
  | { streamSeconds: number }
  /** The connection ends in the middle of a sentence. */
  | { cutOff: true }
  | { fail: number };

type Step = (request: ModelRequest) => Move;

const say =
  (text: string): Step =>
  () => ({ text });
const tell =
  (before: string): Step =>
  ({ lastResult }) => ({ text: before + lastResult.slice(0, 400) });

/** The first of these names that the program offers. */
const pick = ({ tools }: ModelRequest, ...names: string[]) => names.find((name) => tools.includes(name)) ?? names[0]!;

function shell(request: ModelRequest, command: string): Call {
  const name = pick(request, 'Bash', 'bash', 'exec_command', 'shell_command', 'shell', 'exec');
  if (name === 'exec_command') return { name, input: { cmd: command } };
  if (name === 'shell') return { name, input: { command: ['bash', '-c', command] } };
  return { name, input: { command, description: 'Runs a command' } };
}

/** How the program's own tools take a file, a change and a whole text. */
function fileForms({ tools, wire }: ModelRequest) {
  if (wire === 'messages')
    return {
      file: 'file_path',
      whole: 'content',
      change: (old_string: string, new_string: string) => ({ old_string, new_string }),
    };
  if (tools.includes('view'))
    return { file: 'path', whole: 'file_text', change: (old_str: string, new_str: string) => ({ old_str, new_str }) };
  if (tools.includes('tool_call'))
    return {
      file: 'path',
      whole: 'content',
      change: (oldText: string, newText: string) => ({ edits: [{ oldText, newText }] }),
    };
  return {
    file: 'filePath',
    whole: 'content',
    change: (oldString: string, newString: string) => ({ oldString, newString }),
  };
}

function patch(request: ModelRequest, ...lines: string[]): Call {
  const text = ['*** Begin Patch', ...lines, '*** End Patch', ''].join('\n');
  if (request.custom.includes('apply_patch')) return { name: 'apply_patch', raw: text };
  return shell(request, `apply_patch <<'EOP'\n${text}EOP`);
}

const read =
  (file: string): Step =>
  (request) => {
    const input = { [fileForms(request).file]: join(request.folder, file) };
    const call =
      request.wire === 'responses'
        ? shell(request, `cat ${file}`)
        : { name: pick(request, 'Read', 'read', 'view'), input };
    return { text: 'I look at the page.', call };
  };

const heading = /<h1[^>]*>[^<]*<\/h1>/;

const editHeading =
  (title: string): Step =>
  (request) => {
    const { folder, lastResult, wire } = request;
    const old = heading.exec(lastResult)?.[0] ?? '<h1>Title</h1>';
    const next = old.replace(/>[^<]*</, `>${title}<`);
    if (wire === 'responses') {
      const line = lastResult.split('\n').find((each) => each.includes(old)) ?? old;
      return { call: patch(request, '*** Update File: index.html', '@@', `-${line}`, `+${line.replace(old, next)}`) };
    }
    const { change, file } = fileForms(request);
    const input = { [file]: join(folder, 'index.html'), ...change(old, next) };
    return { call: { name: pick(request, 'Edit', 'edit'), input } };
  };

const write =
  (file: string, content: string): Step =>
  (request) => {
    if (request.wire === 'responses') {
      const lines = content.replace(/\n$/, '').split('\n');
      return { call: patch(request, `*** Add File: ${file}`, ...lines.map((line) => `+${line}`)) };
    }
    const forms = fileForms(request);
    const input = { [forms.file]: join(request.folder, file), [forms.whole]: content };
    return { call: { name: pick(request, 'Write', 'write', 'create'), input } };
  };

/** A sample film, written as an agent would: its media by a command, its pages by hand. */
function film(name: string): Step[] {
  const source = fileURLToPath(new URL(`../films/${name}`, import.meta.url));
  const pages = readdirSync(source, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile() && entry.name.endsWith('.html'))
    .map((entry) => relative(source, join(entry.parentPath, entry.name)))
    // The page comes last: it shows the others.
    .sort((a, b) => Number(a === 'index.html') - Number(b === 'index.html'));
  const media = readdirSync(source, { withFileTypes: true })
    .filter((entry) => entry.isDirectory() && entry.name !== 'compositions')
    .map((entry) => join(source, entry.name));
  return [
    // A file that is there already may only be written once it has been read.
    read('index.html'),
    (request) => {
      // Copilot writes new files only.
      const away = request.tools.includes('create') ? ' && rm index.html' : '';
      return { text: 'I bring in the media.', call: shell(request, `cp -R ${media.join(' ')} .${away}`) };
    },
    ...pages.map((page) => write(page, readFileSync(join(source, page), 'utf8'))),
    say('The film is there. Play it and tell me what to change.'),
  ];
}

/** Tools of other servers carry more before their name, and most programs write its point in another way. */
const useTool =
  (tool: string, input: object): Step =>
  (request) => {
    const plain = (name: string) => `_${name.replaceAll(/[.-]/g, '_')}`;
    const name = request.tools.find((other) => plain(other).endsWith(plain(tool))) ?? tool;
    // OpenClaw keeps those of other servers behind one that calls them.
    const id = `vna_media__${tool.replaceAll('.', '-')}`;
    if (request.tools.includes('tool_call')) return { call: { name: 'tool_call', input: { id, args: input } } };
    const mustSearch = !request.tools.includes(name) && request.tools.includes(searchTool) && !request.hasSearched;
    return { call: mustSearch ? { name: searchTool, input: { query: tool, max_results: 5 } } : { name, input } };
  };

const ask: Step = (request) => {
  const options = [
    { label: 'Bold', description: 'Loud' },
    { label: 'Calm', description: 'Quiet' },
  ];
  const question = { question: 'Which title?', header: 'Title', options };
  const name = pick(request, 'AskUserQuestion', 'question', 'request_user_input');
  const more = name === 'request_user_input' ? { id: 'title' } : { multiSelect: false };
  return { call: { name, input: { questions: [{ ...question, ...more }] } } };
};

/** What the words ask for, step by step. */
function sceneOf(words: string): Step[] {
  // The last one counts: programs send a request that has failed again, together with the next.
  const status = /[^]*fail (\d{3})/.exec(words)?.[1];
  if (status) return [() => ({ fail: Number(status) })];
  if (/cut off/.test(words)) return [() => ({ cutOff: true })];
  const seconds = /stream (\d+)/.exec(words)?.[1];
  if (seconds) return [() => ({ streamSeconds: Number(seconds) }), say('Done streaming.')];
  const command = /run `([^`]+)`/.exec(words)?.[1];
  if (command) return [(request) => ({ call: shell(request, command) }), tell('It printed: ')];
  const [, tool, input] = /call (\S+) (\{.*\})/.exec(words) ?? [];
  if (tool) {
    return [useTool(tool, JSON.parse(input!) as object), tell('The tool said: ')];
  }
  if (/list tools/.test(words)) return [({ tools }) => ({ text: `Tools: ${tools.join(', ')}` })];
  if (/\bask\b/.test(words)) return [ask, tell('You said: ')];
  const known = /\brecall (.+)/.exec(words)?.[1];
  if (known)
    return [({ before }) => ({ text: `I ${before.includes(known) ? 'remember' : 'never heard of'} the ${known}.` })];
  const name = /\bfilm (launch|frames|talk)\b/.exec(words)?.[1];
  if (name) return film(name);
  const title = /title ["“]([^"”]+)["”]/.exec(words)?.[1];
  if (title) return [read('index.html'), editHeading(title), say(`The first heading says “${title}” now.`)];
  return [say('Hello from the scripted model.')];
}

export function moveFor(request: ModelRequest): Move {
  // Beside its work a program asks for small things, such as a name for the conversation.
  if (!request.tools.length) return { text: 'A film' };
  const scene = sceneOf(request.words);
  return scene[Math.min(request.step, scene.length - 1)]!(request);
}
