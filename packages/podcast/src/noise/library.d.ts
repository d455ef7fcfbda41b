/**
 * Types the calls that the worker makes; addresses count bytes, so an index into HEAPF32 is the
 * address divided by four.
 */
declare module '@echogarden/rnnoise-wasm/rnnoise.js' {
  export interface NoiseLibrary {
    HEAPF32: Float32Array;
    _malloc: (bytes: number) => number;
    _free: (at: number) => void;
    _rnnoise_create: (model: 0) => number;
    _rnnoise_destroy: (state: number) => void;
    _rnnoise_get_frame_size: () => number;
    _rnnoise_process_frame: (state: number, out: number, from: number) => number;
  }
  export default function open(options: { locateFile: (name: string) => string }): Promise<NoiseLibrary>;
}
