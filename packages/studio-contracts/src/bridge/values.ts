/**
 * What crosses the bridge, as bytes: u32 length of the head | head as JSON | byte arrays, each 8-byte aligned.
 * Beside JSON it keeps undefined, bigint, Date, Map, Set, Error, NaN, the infinities, -0, array buffers and typed
 * arrays. In the head such a value is `["$", kind, …]`; a plain array that begins with "$" is wrapped.
 *
 * The shell puts this function's source into pages, so it must not use anything outside itself.
 */
export function createValueCodec() {
  const numbers = [Number.NaN, Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY, -0];
  const views = {
    Int8Array,
    Uint8Array,
    Uint8ClampedArray,
    Int16Array,
    Uint16Array,
    Int32Array,
    Uint32Array,
    Float32Array,
    Float64Array,
    BigInt64Array,
    BigUint64Array,
    DataView,
  };
  const aligned = (length: number) => Math.ceil(length / 8) * 8;

  /** The frame in pieces, for a line that sends them one after another: byte arrays are not copied. */
  function encodePieces(value: unknown): Uint8Array<ArrayBuffer>[] {
    const parts: Uint8Array<ArrayBuffer>[] = [];
    let tailLength = 0;

    function addBytes(kind: string, bytes: Uint8Array<ArrayBuffer>) {
      const start = tailLength;
      parts.push(bytes);
      tailLength += aligned(bytes.length);
      return ['$', 'bytes', kind, start, bytes.length];
    }

    /** The value itself where JSON keeps it, so that large plain data is not copied. */
    function pack(one: unknown): unknown {
      switch (typeof one) {
        case 'string':
        case 'boolean':
          return one;
        case 'number':
          return Number.isFinite(one) && !Object.is(one, -0)
            ? one
            : ['$', 'number', numbers.findIndex((odd) => Object.is(odd, one))];
        case 'undefined':
          return ['$', 'undefined'];
        case 'bigint':
          return ['$', 'bigint', String(one)];
        case 'function':
        case 'symbol':
          throw new TypeError(`A ${typeof one} cannot cross the bridge.`);
        case 'object':
          return one && packObject(one);
      }
    }

    function packObject(one: object): unknown {
      if (Array.isArray(one)) {
        let copy: unknown[] | undefined;
        for (let index = 0; index < one.length; index++) {
          const packed = pack(one[index]);
          if (packed !== one[index] || copy) (copy ??= one.slice(0, index))[index] = packed;
        }
        return one[0] === '$' ? ['$', 'array', copy ?? one] : (copy ?? one);
      }
      // Nearly everything is a plain record: it is asked nothing else, and copied only where JSON would lose something.
      return Object.getPrototypeOf(one) === Object.prototype ? packFields(one) : (packSpecial(one) ?? packFields(one));
    }

    function packSpecial(one: object): unknown {
      if (one instanceof Date) return ['$', 'date', one.getTime()];
      if (one instanceof Map) return ['$', 'map', [...one].map(([key, item]) => [pack(key), pack(item)])];
      if (one instanceof Set) return ['$', 'set', [...one].map(pack)];
      if (one instanceof Error) return ['$', 'error', one.name, one.message];
      if (one instanceof ArrayBuffer) return addBytes('ArrayBuffer', new Uint8Array(one));
      if (ArrayBuffer.isView(one)) {
        const kind =
          Object.keys(views).find((name) => one instanceof views[name as keyof typeof views]) ?? 'Uint8Array';
        return addBytes(kind, new Uint8Array(one.buffer as ArrayBuffer, one.byteOffset, one.byteLength));
      }
      return undefined;
    }

    function packFields(one: object): unknown {
      const fields = one as Record<string, unknown>;
      const keys = Object.keys(one);
      let copy: [string, unknown][] | undefined;
      for (let index = 0; index < keys.length; index++) {
        const key = keys[index]!;
        const packed = pack(fields[key]);
        if (packed !== fields[key]) copy ??= keys.slice(0, index).map((before) => [before, fields[before]]);
        copy?.push([key, packed]);
      }
      if (copy) return Object.fromEntries(copy);
      return 'toJSON' in one ? { ...one } : one;
    }

    const head = new TextEncoder().encode(JSON.stringify(pack(value)));
    const start = new Uint8Array(aligned(4 + head.length));
    new DataView(start.buffer).setUint32(0, head.length, true);
    start.set(head, 4);
    const filled = parts.flatMap((part) =>
      part.length % 8 ? [part, new Uint8Array(aligned(part.length) - part.length)] : part,
    );
    return [start, ...filled];
  }

  function encode(value: unknown): Uint8Array<ArrayBuffer> {
    const pieces = encodePieces(value);
    const frame = new Uint8Array(pieces.reduce((length, piece) => length + piece.length, 0));
    let at = 0;
    for (const piece of pieces) {
      frame.set(piece, at);
      at += piece.length;
    }
    return frame;
  }

  /** Byte arrays of the answer lie in the frame's own memory. */
  function decode(given: Uint8Array): unknown {
    // Typed arrays must start at a multiple of their item's size.
    const frame = given.byteOffset % 8 ? new Uint8Array(given) : given;
    const headLength = new DataView(frame.buffer, frame.byteOffset, frame.byteLength).getUint32(0, true);
    const tailStart = aligned(4 + headLength);

    function bytes(kind: string, start: number, length: number) {
      const from = frame.byteOffset + tailStart + start;
      if (!(start >= 0 && length >= 0 && tailStart + start + length <= frame.byteLength))
        throw new RangeError('Bytes outside their frame.');
      if (kind === 'ArrayBuffer') return frame.buffer.slice(from, from + length);
      if (!Object.hasOwn(views, kind)) throw new TypeError(`Unknown bytes: ${kind}`);
      const View = views[kind as keyof typeof views] as typeof Uint8Array;
      return new View(frame.buffer as ArrayBuffer, from, length / (View.BYTES_PER_ELEMENT ?? 1));
    }

    /** Works in place: an assignment to a key that is there already never reaches a prototype. */
    function unpack(one: unknown): unknown {
      if (typeof one !== 'object' || !one) return one;
      if (Array.isArray(one) && one[0] === '$') return unpackSpecial(one);
      const holder = one as Record<string, unknown>;
      for (const key of Object.keys(holder)) {
        const item = holder[key];
        if (typeof item === 'object' && item) holder[key] = unpack(item);
      }
      return one;
    }

    function unpackSpecial([, kind, detail, ...rest]: unknown[]): unknown {
      switch (kind) {
        case 'array': {
          const list = detail as unknown[];
          for (let index = 0; index < list.length; index++) list[index] = unpack(list[index]);
          return list;
        }
        case 'undefined':
          return undefined;
        case 'number':
          return numbers[detail as number];
        case 'bigint':
          return BigInt(detail as string);
        case 'date':
          return new Date(detail === null ? Number.NaN : (detail as number));
        case 'map':
          return new Map((detail as unknown[][]).map(([key, item]) => [unpack(key), unpack(item)]));
        case 'set':
          return new Set((detail as unknown[]).map(unpack));
        case 'error':
          return Object.assign(new Error(String(rest[0])), { name: String(detail) });
        case 'bytes':
          return bytes(String(detail), rest[0] as number, rest[1] as number);
        default:
          throw new TypeError(`Unknown value: ${String(kind)}`);
      }
    }

    return unpack(JSON.parse(new TextDecoder().decode(frame.subarray(4, 4 + headLength))));
  }

  return { encode, encodePieces, decode };
}

export const { encode: encodeValue, encodePieces: encodeValuePieces, decode: decodeValue } = createValueCodec();
