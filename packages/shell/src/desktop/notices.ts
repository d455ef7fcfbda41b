/*
 * Shows a notice by whatever means the platform has: a script run through `osascript` or
 * PowerShell, or a call over the message bus elsewhere. `notify` answers at once with two promises
 * and a `close`, while `show` does the slow work behind them. On the bus path, a map from notice
 * id to callback ties later signals to the notice they concern, and the signal handlers are in
 * place before the first `Notify` goes out. A failure to show becomes the answer 'refused', so
 * neither promise rejects.
 */
import { runFile } from '@vantora/system/process/runFile.ts';

import type { Notice, NoticeFate } from '../types.ts';
import type { MessageBus } from './messageBus.ts';

interface NoticesParts {
  appName: string;
  icon?: string;
  bus: () => Promise<MessageBus | undefined>;
}

const server = {
  destination: 'org.freedesktop.Notifications',
  path: '/org/freedesktop/Notifications',
  interface: 'org.freedesktop.Notifications',
};

/**
 * Title and body arrive as arguments of `run` and not as part of the script text, so quotes and
 * line ends in them need no escaping.
 */
const macScript =
  'function run([title, body]) { const app = Application.currentApplication(); app.includeStandardAdditions = true; app.displayNotification(body, { withTitle: title }); }';
/**
 * The request comes through the environment because PowerShell would read further words after
 * `-Command` as code. Title and body become text nodes, so angle brackets in them do not disturb
 * the XML of the toast.
 */
const windowsScript = `
$asked = $env:VANTORA_NOTICE | ConvertFrom-Json
[void][Windows.UI.Notifications.ToastNotificationManager, Windows.UI.Notifications, ContentType = WindowsRuntime]
$text = [Windows.UI.Notifications.ToastNotificationManager]::GetTemplateContent('ToastText02')
$lines = $text.GetElementsByTagName('text')
[void]$lines.Item(0).AppendChild($text.CreateTextNode($asked.title))
[void]$lines.Item(1).AppendChild($text.CreateTextNode($asked.body))
[Windows.UI.Notifications.ToastNotificationManager]::CreateToastNotifier($asked.appName).Show($text)`;

/** Notices of the system. Only Linux tells what became of them; elsewhere they count as shown and never end. */
export function createNotices({ appName, icon = '', bus }: NoticesParts) {
  const open = new Map<number, (how: 'clicked' | 'closed') => void>();
  // Keeps the promise and not its result, so notices sent at the same moment share one `connect`
  // and the handlers are registered once.
  let connected: Promise<MessageBus | undefined> | undefined;

  async function connect() {
    const found = await bus();
    // An id without an entry in `open` is ignored, which covers notices of other programs and
    // those that have already ended.
    await found?.hear(server, 'ActionInvoked', ([id]) => open.get(id as number)?.('clicked'));
    await found?.hear(server, 'NotificationClosed', ([id]) => open.get(id as number)?.('closed'));
    return found;
  }

  async function show({ title, body }: Notice, ended: (how: 'clicked' | 'closed') => void): Promise<() => void> {
    if (process.platform === 'darwin') {
      await runFile('osascript', ['-l', 'JavaScript', '-e', macScript, title, body]);
      return () => {};
    }
    if (process.platform === 'win32') {
      const asked = JSON.stringify({ appName, title, body });
      await runFile('powershell.exe', ['-NoProfile', '-NonInteractive', '-Command', windowsScript], {
        env: { ...process.env, VANTORA_NOTICE: asked },
      });
      return () => {};
    }
    const found = await (connected ??= connect());
    if (!found) throw new Error('This desktop shows no notices.');
    // The body may be read as markup.
    const plain = body.replaceAll('&', '&amp;').replaceAll('<', '&lt;');
    // The ampersand had to be escaped first: "a < b" becomes "a &lt; b", while the other order
    // would turn it into "a &amp;lt; b". The answer holds the id by which later signals name this
    // notice.
    const [id] = (await found.call(server, 'Notify', 'susssasa{sv}i', [
      appName,
      0,
      icon,
      title,
      plain,
      ['default', 'Open'],
      [],
      -1,
    ])) as [number];
    // The entry goes with the first signal, so a click that is followed by the closing of the same
    // notice reports 'clicked' alone.
    open.set(id, (how) => {
      open.delete(id);
      ended(how);
    });
    // Reports nothing by itself: `ended` is called when the server's NotificationClosed signal
    // comes back.
    return () => void found.call(server, 'CloseNotification', 'u', [id]).catch(() => {});
  }

  return {
    async available() {
      if (process.platform !== 'linux') return true;
      // Asks `bus` directly and not `connect`, so a mere check registers no handlers.
      const found = await bus();
      return found
        ? found.call(server, 'GetServerInformation').then(
            () => true,
            () => false,
          )
        : false;
    },
    notify(notice: Notice): NoticeFate {
      // Assigned while the Promise constructor runs, hence before `show` receives the callback
      // that uses it.
      let end: (how: 'clicked' | 'closed' | 'refused') => void;
      const ended = new Promise<'clicked' | 'closed' | 'refused'>((done) => (end = done));
      const showing = show(notice, (how) => end(how));
      const shown = showing.then(
        () => 'shown' as const,
        () => {
          end('refused');
          return 'refused' as const;
        },
      );
      // Closing waits for `showing`, so a close asked for early takes effect once the notice has
      // its id. After a failed showing it does nothing.
      return { shown, ended, close: () => void showing.then((close) => close()).catch(() => {}) };
    },
  };
}
