/*
 * Finds the proxy settings and applies them to an address. Proxies named in the environment win;
 * otherwise the system's own tool is run, its text is parsed by the reader for that platform, and
 * the result is kept for a minute. The readers return the same shape, with proxies as full
 * addresses, and `proxyFor` then picks one by scheme unless the host is exempt.
 */
import { runFile } from '../process/runFile.ts';

export interface ProxySettings {
  /** Proxy addresses by the scheme of what is asked for. */
  http?: string;
  https?: string;
  /** Hosts that are reached directly: `example.com` with all below it, `*.local`, `10.0.0.0` without a port. */
  direct: string[];
}

const freshMs = 60_000;
let latest: { at: number; settings: Promise<ProxySettings> } | undefined;

/** What the environment says, else the system's own settings. A script that picks a proxy (PAC) is not followed. */
export function proxySettings(env: NodeJS.ProcessEnv = process.env): ProxySettings | Promise<ProxySettings> {
  const named = fromEnvironment(env);
  if (named.http || named.https) return named;
  // A failed reading becomes settings without a proxy and is kept as long as a good one. The
  // promise is stored before it settles, so requests at the same moment share one run of the tool.
  if (!latest || Date.now() - latest.at > freshMs) {
    const settings = fromSystem().catch((): ProxySettings => ({ direct: [] }));
    latest = { at: Date.now(), settings };
  }
  // Exemptions from the environment count even where the proxy comes from the system.
  return latest.settings.then((system) => ({ ...system, direct: [...system.direct, ...named.direct] }));
}

/** The proxy for an address, or nothing where it is reached directly. This computer always is. */
export function proxyFor(address: URL, settings: ProxySettings): string | undefined {
  const host = address.hostname.replace(/^\[|\]$/g, '').toLowerCase();
  if (host === 'localhost' || host.endsWith('.localhost') || host === '::1' || host.startsWith('127.'))
    return undefined;
  const direct = settings.direct.some((entry) => {
    // Only digits at the end count as a port: `port.org:8080` gives `port.org` and `8080`.
    const [name = '', port] = entry.toLowerCase().split(/:(?=\d+$)/);
    if (port && port !== (address.port || (address.protocol === 'https:' ? '443' : '80'))) return false;
    if (name === '*') return true;
    if (name === '<local>') return !host.includes('.');
    // `*.local` and `.local` both become `local`, which covers `local` itself and `printer.local`.
    // The dot put back in the comparison keeps `notexample.com` apart from `example.com`; `10.*`
    // is compared as the beginning `10.`.
    const bare = name.replace(/^\*?\./, '');
    return host === bare || host.endsWith(`.${bare}`) || (name.endsWith('.*') && host.startsWith(name.slice(0, -1)));
  });
  return direct
    ? undefined
    : address.protocol === 'https:' || address.protocol === 'wss:'
      ? settings.https
      : settings.http;
}

export function fromEnvironment(env: NodeJS.ProcessEnv): ProxySettings {
  // An empty variable counts as unset, so the next one is asked.
  const read = (name: string) => withScheme(env[name.toLowerCase()] || env[name]);
  const all = read('ALL_PROXY');
  const direct = `${env.no_proxy ?? ''},${env.NO_PROXY ?? ''}`.split(/[,\s]+/).filter(Boolean);
  return { http: read('HTTP_PROXY') ?? all, https: read('HTTPS_PROXY') ?? all, direct: [...new Set(direct)] };
}

async function fromSystem(): Promise<ProxySettings> {
  const limit = { timeoutMs: 3000 };
  if (process.platform === 'darwin') return fromScutil((await runFile('/usr/sbin/scutil', ['--proxy'], limit)).stdout);
  if (process.platform === 'win32') {
    const key = 'HKCU\\Software\\Microsoft\\Windows\\CurrentVersion\\Internet Settings';
    return fromRegistry((await runFile('reg.exe', ['query', key], limit)).stdout);
  }
  return fromGnome((await runFile('gsettings', ['list-recursively', 'org.gnome.system.proxy'], limit)).stdout);
}

export function fromScutil(text: string): ProxySettings {
  const value = (name: string) => new RegExp(`^\\s*${name} : (.+)$`, 'm').exec(text)?.[1]?.trim();
  const proxy = (kind: string, scheme = 'http') =>
    value(`${kind}Enable`) === '1' ? `${scheme}://${value(`${kind}Proxy`)}:${value(`${kind}Port`)}` : undefined;
  // SOCKS stands in for each scheme without an enabled proxy.
  const socks = proxy('SOCKS', 'socks5');
  const exceptions = /ExceptionsList : <array> \{([^}]*)\}/.exec(text)?.[1] ?? '';
  const direct = [...exceptions.matchAll(/\d+ : (\S+)/g)].map((match) => match[1]!);
  return { http: proxy('HTTP') ?? socks, https: proxy('HTTPS') ?? socks, direct };
}

export function fromRegistry(text: string): ProxySettings {
  const value = (name: string) => new RegExp(`^\\s*${name}\\s+REG_\\w+\\s+(.+)$`, 'm').exec(text)?.[1]?.trim();
  // `reg.exe` prints the number in hexadecimal; `Number('0x1')` is 1.
  if (Number(value('ProxyEnable') ?? 0) !== 1) return { direct: [] };
  const server = value('ProxyServer') ?? '';
  // Either one for all, or `http=host:port;https=host:port`.
  const of = (scheme: string) =>
    withScheme(server.includes('=') ? new RegExp(`(?:^|;)${scheme}=([^;]+)`).exec(server)?.[1] : server);
  return { http: of('http'), https: of('https'), direct: (value('ProxyOverride') ?? '').split(';').filter(Boolean) };
}

export function fromGnome(text: string): ProxySettings {
  const value = (schema: string, key: string) =>
    new RegExp(`^org\\.gnome\\.system\\.proxy${schema} ${key} (.+)$`, 'm').exec(text)?.[1]?.replace(/^'|'$/g, '');
  // Another mode, or none found, means no proxy, even where hosts are filled in.
  if (value('', 'mode') !== 'manual') return { direct: [] };
  const proxy = (kind: string, scheme = 'http') => {
    const host = value(`.${kind}`, 'host');
    return host ? `${scheme}://${host}:${value(`.${kind}`, 'port')}` : undefined;
  };
  const socks = proxy('socks', 'socks5');
  const direct = [...(value('', 'ignore-hosts') ?? '').matchAll(/'([^']+)'/g)].map((match) => match[1]!);
  return { http: proxy('http') ?? socks, https: proxy('https') ?? socks, direct };
}

function withScheme(address: string | undefined) {
  if (!address) return undefined;
  // Without the slashes in the pattern, `localhost:3128` would pass for an address with a scheme.
  return /^[a-z0-9]+:\/\//i.test(address) ? address : `http://${address}`;
}
