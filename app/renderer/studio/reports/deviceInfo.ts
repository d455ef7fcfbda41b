/*
 * Describes the device behind a speed figure, as fields and as one line of text. The fields are
 * read on the first call and kept while the page lives, so later changes of screen or language do
 * not show. The line joins some of those kept fields with hints read anew from the device it is
 * given.
 */
import { studioContextFields } from './usageFields.ts';

type Device = Navigator & {
  userAgentData?: { platform?: string };
  /** Gigabytes, roughly. */
  deviceMemory?: number;
  connection?: { effectiveType?: string };
};

const readFacts = () => {
  const { user_agent, screen_width, screen_height, studio_version, agent_runtime, tab_id } =
    studioContextFields(window);
  return {
    ...{ user_agent, screen_width, screen_height, studio_version, agent_runtime, tab_id },
    language: navigator.language,
    device_pixel_ratio: devicePixelRatio,
    timezone_offset_minutes: new Date().getTimezoneOffset(),
    is_mobile: /android|iphone|ipad/i.test(navigator.userAgent),
  };
};

/**
 * Stays unset if a reading throws, so the next call tries again.
 */
let facts: ReturnType<typeof readFacts> | undefined;

/** What a figure of speed was measured on. */
export const deviceInfo = () => (facts ??= readFacts());

/** The same in a line; without what the browser keeps to itself. */
export function deviceSummary(device: Device = navigator): string {
  try {
    const { userAgentData, platform, deviceMemory, connection, hardwareConcurrency } = device;
    const { screen_width, screen_height, device_pixel_ratio, language } = deviceInfo();
    // The last three are undefined where the browser withholds them, and the filter leaves them
    // out.
    return [
      `ua=${userAgentData?.platform || platform || 'unknown'}`,
      `screen=${screen_width}x${screen_height}@${device_pixel_ratio}x`,
      `lang=${language}`,
      deviceMemory && `mem=${deviceMemory}GB`,
      connection?.effectiveType && `net=${connection.effectiveType}`,
      hardwareConcurrency && `cpu=${hardwareConcurrency}cores`,
    ]
      .filter(Boolean)
      .join(' ');
  } catch {
    return '';
  }
}
