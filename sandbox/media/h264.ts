/**
 * A small H.264 writer. Pictures are stored as raw macroblocks, everything that stays the same is skipped:
 * no compression, but a valid stream of any length, size and content without an encoder.
 */
export type Size = { width: number; height: number };

export const MACROBLOCK = 384;
const FRAME_BITS = 8;

class Bits {
  bytes: number[] = [];
  #byte = 0;
  #count = 0;

  put(value: number, width: number): this {
    for (let at = width - 1; at >= 0; at--) {
      this.#byte = (this.#byte << 1) | (Math.floor(value / 2 ** at) & 1);
      if (++this.#count === 8) {
        this.bytes.push(this.#byte);
        this.#byte = 0;
        this.#count = 0;
      }
    }
    return this;
  }

  /** Exp-Golomb. */
  golomb(value: number): this {
    const width = Math.floor(Math.log2(value + 1));
    return this.put(0, width).put(value + 1, width + 1);
  }

  align(): this {
    return this.#count ? this.put(0, 8 - this.#count) : this;
  }

  end(): this {
    return this.put(1, 1).align();
  }
}

export const blocksOf = ({ width, height }: Size) => ({
  across: Math.ceil(width / 16),
  down: Math.ceil(height / 16),
});

export const sequenceSet = (size: Size): Buffer => {
  const { across, down } = blocksOf(size);
  const bits = new Bits()
    .put(0x67, 8)
    .put(100, 8)
    .put(0, 8)
    .put(size.width > 1920 ? 51 : 41, 8);
  bits.golomb(0).golomb(1).golomb(0).golomb(0).put(0, 2);
  bits
    .golomb(FRAME_BITS - 4)
    .golomb(2)
    .golomb(1)
    .put(0, 1);
  bits
    .golomb(across - 1)
    .golomb(down - 1)
    .put(1, 1)
    .put(1, 1);
  const crop = [across * 16 - size.width, down * 16 - size.height].map((extra) => extra / 2);
  if (crop.some(Boolean))
    bits
      .put(1, 1)
      .golomb(0)
      .golomb(crop[0] ?? 0)
      .golomb(0)
      .golomb(crop[1] ?? 0);
  else bits.put(0, 1);
  // Colours by BT.709, 24 pictures a second, none out of order.
  bits.put(1, 1).put(0, 2).put(1, 1).put(5, 3).put(0, 1).put(1, 1).put(1, 8).put(1, 8).put(1, 8);
  bits.put(0, 1).put(1, 1).put(1, 32).put(48, 32).put(1, 1).put(0, 3);
  bits.put(1, 1).put(1, 1).golomb(0).golomb(0).golomb(10).golomb(10).golomb(0).golomb(1);
  return escaped(bits.end().bytes);
};

export const pictureSet = (): Buffer =>
  Buffer.from(
    new Bits()
      .put(0x68, 8)
      .golomb(0)
      .golomb(0)
      .put(0, 2)
      .golomb(0)
      .golomb(0)
      .golomb(0)
      .put(0, 3)
      .golomb(0)
      .golomb(0)
      .golomb(0)
      .put(0b100, 3)
      .end().bytes,
  );

/** Keeps a run of zeros in a header from looking like the start of a new unit. */
const escaped = (bytes: readonly number[]): Buffer => {
  const out: number[] = [];
  let zeros = 0;
  for (const byte of bytes) {
    if (zeros >= 2 && byte <= 3) {
      out.push(3);
      zeros = 0;
    }
    out.push(byte);
    zeros = byte ? 0 : zeros + 1;
  }
  return Buffer.from(out);
};

const slice = (key: boolean, frame: number): Bits => {
  const bits = new Bits()
    .put(key ? 0x65 : 0x61, 8)
    .golomb(0)
    .golomb(key ? 7 : 5)
    .golomb(0)
    .put(frame, FRAME_BITS);
  if (key) bits.golomb(0).put(0, 2);
  else bits.put(0, 3);
  return bits.golomb(0).golomb(1);
};

/** A whole picture. `blocks` holds its macroblocks in reading order. */
export const keyPicture = (blocks: Uint8Array): Buffer => {
  const head = Buffer.from(slice(true, 0).golomb(25).align().bytes);
  const count = blocks.length / MACROBLOCK;
  const out = Buffer.alloc(head.length + count * (MACROBLOCK + 2) - 2 + 1);
  head.copy(out);
  let at = head.length;
  for (let n = 0; n < count; n++) {
    if (n) {
      out[at] = 0x0d;
      at += 2;
    }
    out.set(blocks.subarray(n * MACROBLOCK, (n + 1) * MACROBLOCK), at);
    at += MACROBLOCK;
  }
  out[at] = 0x80;
  return out;
};

export type Patch = { place: number; block: Uint8Array };

/** A picture like the one before it but for some macroblocks, given in reading order. */
export const changedPicture = (frame: number, count: number, patches: readonly Patch[]): Buffer => {
  const parts: Buffer[] = [];
  let bits = slice(false, frame);
  let next = 0;
  for (const { place, block } of patches) {
    parts.push(
      Buffer.from(
        bits
          .golomb(place - next)
          .golomb(30)
          .align().bytes,
      ),
      Buffer.from(block.buffer, block.byteOffset, MACROBLOCK),
    );
    bits = new Bits();
    next = place + 1;
  }
  if (next < count) bits.golomb(count - next);
  parts.push(Buffer.from(bits.end().bytes));
  return Buffer.concat(parts);
};

/** Turns a drawn picture into macroblocks, each of 256 values of light and twice 64 of colour. */
export const toBlocks = (pixels: Uint8ClampedArray, { width, height }: Size): Uint8Array => {
  const { across, down } = blocksOf({ width, height });
  const out = new Uint8Array(across * down * MACROBLOCK);
  let at = 0;
  for (let row = 0; row < down; row++)
    for (let column = 0; column < across; column++) {
      const colour = at + 256;
      for (let y = 0; y < 16; y++) {
        const line = Math.min(row * 16 + y, height - 1) * width;
        for (let x = 0; x < 16; x++) {
          const pixel = (line + Math.min(column * 16 + x, width - 1)) * 4;
          const r = pixels[pixel] as number;
          const g = pixels[pixel + 1] as number;
          const b = pixels[pixel + 2] as number;
          out[at + y * 16 + x] = 16 + 0.1826 * r + 0.6142 * g + 0.062 * b;
          if (!(x & 1) && !(y & 1)) {
            const place = colour + (y >> 1) * 8 + (x >> 1);
            out[place] = 128 - 0.1006 * r - 0.3386 * g + 0.4392 * b;
            out[place + 64] = 128 + 0.4392 * r - 0.3989 * g - 0.0403 * b;
          }
        }
      }
      at += MACROBLOCK;
    }
  return out;
};
