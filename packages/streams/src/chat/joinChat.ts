import { noteError } from '@vantora/system/reports/noteError.ts';
import { WebSocket } from 'ws';
import { channelName } from './channelName.ts';
import { type ChatEvent, eventOf, parseLine } from './chatLines.ts';

export interface ChatCredentials {
  login: string;
  token: string;
}

export interface ChatOptions {
  /** In the form that `channelName` gives. */
  channel: string;
  url: string;
  credentials?: ChatCredentials | null;
  onEvent: (event: ChatEvent) => void;
  /** The channel can be read. */
  onJoined?: () => void;
}

export interface Chat {
  close: () => void;
  closed: Promise<void>;
}

/** Whoever only reads needs no account; every name of this form and any password will do. */
const anonymous = () => ({ pass: 'JUSTLOOKIN', nick: `justinfan${10_000 + Math.floor(Math.random() * 90_000)}` });
const mostReconnects = 5;
/** The last of the lines with which the service lets somebody in. */
const joined = '366';

/** Reads a channel's chat. When the connection is lost it ends, and whoever listens goes on without. */
export function joinChat({ channel, credentials = null, onEvent, onJoined, url }: ChatOptions): Chat {
  if (channelName(channel) !== channel) throw new Error("That isn't a Twitch channel name.");
  const sockets = new Set<WebSocket>();
  let latest: WebSocket;
  /** Its lines count. While another one is being opened in its place, it still does. */
  let live: WebSocket | undefined;
  let reconnects = 0;
  let ended = false;
  let settle: () => void;
  const closed = new Promise<void>((done) => (settle = done));

  function end() {
    if (ended) return;
    ended = true;
    for (const socket of sockets) socket.close();
    settle();
  }

  function open(as: ChatCredentials | null) {
    const socket = new WebSocket(url);
    sockets.add(socket);
    latest = socket;
    live ??= socket;
    const say = (line: string) => socket.send(`${line}\r\n`);

    socket.on('open', () => {
      if (ended) return socket.close();
      const { nick, pass } = as ? { pass: `oauth:${as.token}`, nick: as.login } : anonymous();
      say('CAP REQ :twitch.tv/tags twitch.tv/commands');
      say(`PASS ${pass}`);
      say(`NICK ${nick}`);
      say(`JOIN #${channel}`);
    });
    socket.on('message', (bytes) => {
      for (const text of String(bytes).split('\r\n')) if (text) take(text);
    });
    socket.on('error', (failure) => noteError(failure, 'twitchChat'));
    socket.on('close', () => {
      sockets.delete(socket);
      if (socket === latest) end();
    });

    function take(text: string) {
      const line = parseLine(text);
      if (line.command === 'PING') return say(`PONG :${line.trailing}`);
      if (line.command === joined && socket === latest) {
        live = socket;
        for (const other of sockets) if (other !== socket) other.close();
        return onJoined?.();
      }
      if (socket !== latest && socket !== live) return undefined;
      // The service is about to close this connection; or it does not take the account's token, and reading needs none.
      const isRefused = as !== null && line.command === 'NOTICE' && /authentication|auth format/i.test(line.trailing);
      if ((line.command === 'RECONNECT' || isRefused) && socket === latest && reconnects++ < mostReconnects)
        return open(isRefused ? null : as);
      const event = socket === live ? eventOf(line) : undefined;
      if (event) onEvent(event);
    }
  }
  open(credentials);
  return { close: end, closed };
}
