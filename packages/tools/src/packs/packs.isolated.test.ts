import { writeWhole } from '@vantora/system/files/writeWhole.ts';
import { thisComputer } from '@vantora/system/packs/packList.ts';
import { openPackStore } from '@vantora/system/packs/packStore.testkit.ts';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { agentPackPrefetch } from './agentPackPrefetch.ts';
import { BROWSER_LINES, createCliBrowser } from './cliBrowser.ts';
import { fetchFailureDetail } from './fetchFailure.ts';
import { hasLipPass, installLipPass, runLipPass } from './lipPass.ts';
import { installMediaTools, omniRefProviderConfig } from './mediaTools.ts';

vi.mock('node:fs/promises', async (real) => ({
  ...(await real<typeof import('node:fs/promises')>()),
  statfs: () => Promise.resolve({ bavail: 1e7, bsize: 4096 }),
}));

test.runIf(thisComputer === 'linux-x64')('the media tools are installed once for each lock file', async () => {
  const store = await openPackStore();
  const [calls, source] = [join(store.folder, 'calls'), join(store.folder, 'vna-media')];
  const uv = { 'uv-x86_64-unknown-linux-gnu/uv': `#!/bin/sh\necho "$1 $5" >> "${calls}"\n` };
  const build = { file: 'uv.tar.gz', ...(await store.offerArchive('uv.tar.gz', uv)) };
  const install = async (lock: string) => {
    await writeWhole(join(source, 'locks/linux-x64.txt'), lock);
    await writeWhole(calls, '');
    const releases = { baseUrl: store.baseUrl, builds: { [thisComputer]: build } };
    await installMediaTools(store.folder, {
      name: 'It',
      source,
      releases,
      say() {},
      signal: new AbortController().signal,
    });
    return (await readFile(calls, 'utf8')).split('\n').filter(Boolean);
  };
  const all = ['venv --allow-existing', 'pip --require-hashes', 'pip --no-deps'];
  expect([await install('one'), await install('one'), await install('two')]).toEqual([all, [], all]);
  expect(store.ranges).toHaveLength(1);

  const gateway = { origin: 'https://gateway.test', issueToken: () => Promise.resolve('secret') };
  const issued: string[] = [];
  const { OMNI_REF_PROVIDER_CONFIG: file } = await omniRefProviderConfig(store.folder, gateway, issued);
  expect([await readFile(file!, 'utf8'), issued]).toEqual([expect.not.stringContaining('secret'), ['secret']]);
});

test.runIf(thisComputer === 'linux-x64')(
  'the lip pass is there with a release that names it, and is got ready once',
  async () => {
    const store = await openPackStore();
    const [source, made] = [join(store.folder, 'shipped'), join(store.folder, 'made')];
    const python = [
      'shift',
      'while [ $# -gt 0 ]; do case $1 in --source) from=$2;; --out) to=$2;; --metrics) told=$2;; --gain) gain=$2;; esac; shift 2; done',
      '[ "$gain" = 9 ] && echo "too much" && exit 3',
      'cp "$from" "$to" && echo "{\\"gain\\": $gain}" > "$told"',
    ];
    const uv = `#!/bin/sh\n[ "$1" = venv ] || exit 0\nfor folder; do :; done\nmkdir -p "$folder/bin"\ncat > "$folder/bin/python" <<'END'\n#!/bin/sh\n${python.join('\n')}\nEND\nchmod +x "$folder/bin/python"\n`;
    const { key: _, ...yunet } = store.offer('yunet.onnx', Buffer.from('a model'));
    const list = {
      ...{ baseUrl: store.baseUrl, runtimes: {} },
      packs: { 'lip-pass': await store.offerArchive('lip-pass/lip-pass-1/code.tar.gz', { 'lip_pass.py': '' }) },
      models: { yunet: { file: 'yunet.onnx', ...yunet } },
      uv: {
        baseUrl: store.baseUrl,
        builds: {
          [thisComputer]: {
            file: 'uv.tar.gz',
            ...(await store.offerArchive('uv.tar.gz', { 'uv-x86_64-unknown-linux-gnu/uv': uv })),
          },
        },
      },
    };
    expect(hasLipPass({ source, list })).toBe(false);
    await writeWhole(join(source, 'locks/linux-x64.txt'), 'torch');
    expect([hasLipPass({ source, list }), hasLipPass({ source, list: undefined })]).toEqual([true, false]);

    const { signal } = new AbortController();
    const stages: string[] = [];
    const install = () => installLipPass(store.folder, { list, source, signal, say: (stage) => stages.push(stage) });
    const setup = await install();
    const downloads = store.ranges.length;
    expect([await install(), store.ranges.length]).toEqual([setup, downloads]);
    expect(stages.slice(0, 2)).toEqual(['checking space', 'getting its installer']);
    await writeWhole(made, 'a shot');
    const shot = {
      ...{ source: made, driving: made, out: `${made}-out`, metrics: `${made}-told`, signal, timeoutMs: 20_000 },
    };
    expect(await runLipPass(setup, { ...shot, gain: 1.5 })).toEqual({ gain: 1.5 });
    expect(await readFile(shot.out, 'utf8')).toBe('a shot');
    await expect(runLipPass(setup, { ...shot, gain: 9 })).rejects.toThrow('The lip pass exited 3: too much');
  },
);

test('a pack that did not come ahead is fetched by the run', async () => {
  const warn = vi.fn();
  const ensure = vi.fn().mockRejectedValueOnce(new Error('offline')).mockResolvedValue('pack');
  const packs = agentPackPrefetch({ ensure, wanted: () => true, warn });
  packs.prefetch(); // too early
  await packs.startAfter(Promise.resolve());
  expect(await packs.forRun(new AbortController().signal)).toBe('pack');
  expect([ensure.mock.calls.length, warn.mock.calls.length]).toEqual([2, 1]);
});

test('the browser is got ready once for all who wait, anew after a failure, and not again for the same version', async () => {
  const { folder } = await openPackStore();
  const markFile = join(folder, 'mark.json');
  const calls: string[] = [];
  let arrive = () => {};
  const arrived = new Promise<void>((settle) => (arrive = settle));
  const settleOwnCopy = vi.fn().mockRejectedValueOnce(new Error('offline')).mockReturnValue(arrived);
  const run = async ([word]: string[]) => JSON.stringify({ program: process.execPath, call: calls.push(word!) });
  const launch = () => createCliBrowser({ version: '1', markFile, run, settleOwnCopy, log() {} });
  const { signal } = new AbortController();
  const browser = launch();
  await expect(browser.wait('agent_step', signal)).rejects.toThrow(BROWSER_LINES.failed);
  const waiting = Promise.all([browser.wait('render', signal), browser.wait('check', signal)]);
  await expect(browser.wait('agent_step', signal, 1)).rejects.toThrow(BROWSER_LINES.downloading);
  arrive();
  await waiting;
  await expect.poll(() => readFile(markFile, 'utf8')).toContain('warm');
  expect([await launch().fetch(), calls]).toEqual([
    { outcome: 'cached', program: process.execPath },
    ['browser', 'snapshot'],
  ]);
});

test('a failed fetch is reported by kinds alone', () => {
  const said = fetchFailureDetail("EVERY try: EACCES: permission denied, open 'C:\\Data\\cli-browser\\a'", 1);
  expect(said).toEqual({ detail: 'access', shape: 'line', errno: 'EACCES', exit_code: 1, path_kind: 'own_copy' });
});
