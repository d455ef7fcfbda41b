/*
 * Writes text to the system's clipboard and reads it back in a format named by its MIME type.
 * macOS and Windows are read through a script in a child process, whose output is turned back into
 * bytes. Elsewhere the X display is asked, through a short-lived window that receives the
 * contents. A read gives undefined when nothing arrives in the format.
 */
import { setTimeout as wait } from 'node:timers/promises';

import { runFile, runFileForBytes } from '@vantora/system/process/runFile.ts';

import type { Clipboard } from '../types.ts';
import { type DisplayServer, asked } from './displayServer.ts';

const answerWithinMs = 2000;

interface ClipboardParts {
  display: () => Promise<DisplayServer | undefined>;
  /** A page holds the text on systems whose clipboard belongs to the program that wrote it. */
  writeInPage: (text: string) => Promise<void>;
}

export function createClipboard({ display, writeInPage }: ClipboardParts): Clipboard {
  return {
    async writeText(text) {
      if (process.platform === 'darwin') await runFile('pbcopy', [], { input: text });
      else await writeInPage(text);
    },
    async read(format) {
      if (process.platform === 'darwin') return readOnMac(format);
      if (process.platform === 'win32') return readOnWindows(format);
      const server = await display();
      return server && readSelection(server, format);
    },
  };
}

/** The program that holds the clipboard writes its contents into a property of a window of ours. */
async function readSelection({ client, root, atom }: DisplayServer, format: string): Promise<Uint8Array | undefined> {
  const [selection, target, place, incremental] = await Promise.all(
    ['CLIPBOARD', format, 'VANTORA_CLIPBOARD', 'INCR'].map(atom),
  );
  const window = client.AllocID();
  client.CreateWindow(window, root, 0, 0, 1, 1);
  try {
    // The limit covers the whole transfer, not each piece. When it runs out, pieces already
    // collected are dropped. A format that the holder does not offer also waits until then,
    // because no property appears.
    const end = Date.now() + answerWithinMs;
    // The leading 1 deletes the property once it is read. In a transfer by pieces, that deletion
    // tells the holder to write the next one.
    const take = () =>
      asked<{ type: number; data: Buffer }>((answer) => client.GetProperty(1, window, place!, 0, 0, 1 << 28, answer));
    client.ConvertSelection(window, selection!, target!, place!, 0);
    const parts: Buffer[] = [];
    for (let large = false; Date.now() < end; await wait(5)) {
      const { type, data } = await take();
      // Type 0 means that the property does not exist yet; the loop looks again after 5 ms.
      if (!type) continue;
      // INCR announces pieces, and its own data is not part of the contents. After it, pieces of
      // 64 and 10 bytes and then an empty one give 74 bytes. Without it, the first data is the
      // whole answer.
      if (type === incremental) large = true;
      else if (!large || !data.length) return Buffer.concat([...parts, data]);
      else parts.push(data);
    }
    return undefined;
  } finally {
    client.DestroyWindow(window);
  }
}

const macTypes: Record<string, string> = {
  'text/uri-list': 'public.file-url',
  'image/png': 'public.png',
  'text/plain': 'public.utf8-plain-text',
};

async function readOnMac(format: string) {
  // File addresses are gathered from all pasteboard items, one to a line; other formats take the
  // first item that has them. Base64 carries the bytes unharmed through text output.
  const script = `ObjC.import('AppKit'); function run([type]) { const all = $.NSPasteboard.generalPasteboard.pasteboardItems.js.map((item) => item.dataForType(type)).filter((data) => !data.isNil()); return all.length ? (type === 'public.file-url' ? $(all.map((data) => $.NSString.alloc.initWithDataEncoding(data, 4).js).join('\\n')).dataUsingEncoding(4) : all[0]).base64EncodedStringWithOptions(0).js : ''; }`;
  const { stdout } = await runFile('osascript', ['-l', 'JavaScript', '-e', script, macTypes[format] ?? format]);
  return stdout.trim() ? Buffer.from(stdout, 'base64') : undefined;
}

async function readOnWindows(format: string) {
  const scripts: Record<string, string> = {
    'text/uri-list': `@(Get-Clipboard -Format FileDropList | ForEach-Object { ([Uri]$_.FullName).AbsoluteUri }) -join "\`n"`,
    'image/png': `$i = Get-Clipboard -Format Image; if ($i) { $s = New-Object IO.MemoryStream; $i.Save($s, [Drawing.Imaging.ImageFormat]::Png); [Convert]::ToBase64String($s.ToArray()) }`,
    'text/plain': 'Get-Clipboard -Raw',
  };
  const script = scripts[format];
  // Formats outside the table are not asked for here, whereas readOnMac passes an unknown one on
  // as the type.
  if (!script) return undefined;
  const { stdout } = await runFileForBytes('powershell.exe', [
    '-NoProfile',
    '-STA',
    '-Command',
    `[Console]::OutputEncoding = [Text.Encoding]::UTF8; ${script}`,
  ]);
  // Takes off the line break that PowerShell adds, along with white space at either end of the
  // text.
  const text = stdout.toString().trim();
  if (!text) return undefined;
  return Buffer.from(text, format === 'image/png' ? 'base64' : 'utf8');
}
