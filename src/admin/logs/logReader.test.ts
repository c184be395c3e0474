import { expect, test, vi } from 'vitest';
import { LogReader, MOST_FOUND } from './logReader';

/** As a device has it: stored whole, read in parts. */
const readerOf = (text: string) => {
  const bytes = new TextEncoder().encode(text);
  const close = vi.fn();
  const reads: number[] = [];
  const read = async (at: number, length: number) => {
    reads.push(at);
    return bytes.slice(at, at + length);
  };
  const stored = { size: bytes.length, isCut: false, read, close };
  return { reader: new LogReader(async () => stored), close, reads, bytes, stored };
};

const textOf = ({ state }: LogReader) => state().text?.read(0, state().lines);

test.each([
  ['ends without a line end', 'a\r\nb\nlast', ['a', 'b', 'last']],
  ['ends with one', 'a\n\nb\n', ['a', '', 'b']],
  ['is empty', '', undefined],
])('a log that %s', async (_case, text, lines) => {
  const { reader } = readerOf(text);
  await reader.load();
  expect(reader.state()).toMatchObject({ lines: lines?.length ?? 0, isWhole: true, isLoading: false });
  if (lines) expect(await textOf(reader)).toEqual(lines);
});

test('comes part by part, and no letter or line is cut where two parts meet', async () => {
  const lines = Array.from({ length: 9000 }, (_, at) => `[INF] ${at} Häuser und Bäume für Zoë ✓`);
  const { reader, bytes } = readerOf(lines.join('\r\n'));
  await reader.load();
  const first = reader.state();
  expect(first.isWhole).toBe(false);
  expect(first.bytes).toBe(262_144);
  expect(await textOf(reader)).toEqual(lines.slice(0, first.lines));
  await reader.load(true);
  expect(reader.state()).toMatchObject({ lines: 9000, bytes: bytes.length, isWhole: true });
  expect(await textOf(reader)).toEqual(lines);
});

test('a search tells the lines by their numbers, and goes on with what is loaded later', async () => {
  const lines = Array.from({ length: 60_000 }, (_, at) => `${at % 20 ? '[INF]' : '[ERR]'} ${at} (ü)`);
  const { reader } = readerOf(lines.join('\n'));
  await reader.load();
  reader.search('[err] 40 (Ü)');
  await vi.waitFor(() => expect(reader.state().found).toEqual([{ at: 40, text: '[ERR] 40 (ü)' }]));
  reader.search('[err]');
  await reader.load(true);
  await vi.waitFor(() => expect(reader.state().found).toHaveLength(MOST_FOUND));
  expect(reader.state().found.at(-1)).toEqual({ at: (MOST_FOUND - 1) * 20, text: lines[39_980] });
});

test('a log whose end is missing shows what came, and goes on from there', async () => {
  const { reader, stored, close, bytes } = readerOf('a\nb\nlast line\n');
  const cutAt = (size: number) => ({
    ...stored,
    size,
    isCut: true,
    read: async (at: number, length: number) => bytes.slice(at, Math.min(at + length, size)),
  });
  const open = vi.spyOn(reader, 'open').mockResolvedValueOnce(cutAt(7));
  await reader.load();
  expect(reader.state()).toMatchObject({ lines: 2, isWhole: false, error: expect.any(Error) });
  // Even less than before.
  open.mockResolvedValueOnce(cutAt(3));
  await reader.load();
  expect(await textOf(reader)).toEqual(['a', 'b']);
  await reader.load();
  expect(reader.state()).toMatchObject({ isWhole: true, error: null });
  expect(await textOf(reader)).toEqual(['a', 'b', 'last line']);
  expect(close).toHaveBeenCalledTimes(2);
});

test('what failed is asked for again, and a closed log leaves nothing on the device', async () => {
  const { reader, close } = readerOf('a\n');
  const open = vi.spyOn(reader, 'open').mockRejectedValueOnce(new Error('gone'));
  await reader.load();
  expect(reader.state().error).toBeInstanceOf(Error);
  await reader.load();
  expect(open).toHaveBeenCalledTimes(2);
  expect(reader.state()).toMatchObject({ error: null, lines: 1 });
  reader.close();
  expect(close).toHaveBeenCalledTimes(1);
});
