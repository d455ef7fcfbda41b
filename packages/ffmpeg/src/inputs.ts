import { resolve } from 'node:path';

/**
 * Containers that hold their own content. The others that FFmpeg knows (playlists, lists of files, scripts) make it
 * open whatever they name, on disk or on the network, and are recognised whatever the file is called.
 */
const containers = [
  'mov matroska avi asf flv mpeg mpegts mpegvideo m4v mxf dv ogg nut ivf h264 hevc av1 obu vc1 rm wtv gxf',
  'wav w64 mp3 aac flac aiff caf ac3 eac3 amr amrnb amrwb au ape wv tta dts tak',
  'gif apng image2 png_pipe jpeg_pipe jpegls_pipe webp_pipe bmp_pipe tiff_pipe j2k_pipe exr_pipe dpx_pipe qoi_pipe svg_pipe',
]
  .join(' ')
  .replaceAll(' ', ',');

/**
 * The arguments that read one file and nothing else. `options` are those that stand before an input: `'-ss', '3'`.
 * An absolute path is neither taken for an option nor for an address.
 */
export function fileInput(file: string, ...options: string[]): string[] {
  return [...options, ...oneFile(file), '-i', resolve(file)];
}

/** What `write` of the run gives: raw frames need `'-f', 'rawvideo'` with size, pixel format and rate. */
export function pipeInput(...options: string[]): string[] {
  return [...options, '-protocol_whitelist', 'pipe', '-i', 'pipe:0'];
}

/** The same limits for ffprobe, whose file comes last. */
export function probeInput(file: string): string[] {
  return [...oneFile(file), '--', resolve(file)];
}

function oneFile(file: string) {
  // In a picture's name "%03d" would stand for a row of pictures.
  const picture = /%.*\.(jpe?g|png|webp|bmp|tiff?)$/i.test(file) ? ['-pattern_type', 'none'] : [];
  return ['-protocol_whitelist', 'file', '-format_whitelist', containers, ...picture];
}

/** A file's name as the value of a filter's option: once read as a value, once as part of the filters. */
export function filterPath(file: string): string {
  return resolve(file)
    .replace(/[\\':]/g, '\\$&')
    .replace(/[\\'[\],;]/g, '\\$&');
}
