import { expect, test } from 'vitest';
import { viewOf } from '@/downloads/mp4Boxes';
import { chaptersInTag } from './tagChapters';

const number = (value: number) => [24, 16, 8, 0].map((bits) => (value >>> bits) & 255);
const letters = (text: string) => [...text].map((letter) => letter.charCodeAt(0));
const frame = (type: string, body: number[]) => [...letters(type), ...number(body.length), 0, 0, ...body];
const chapter = (ms: number, name: number[]) =>
  frame('CHAP', [...letters('ch\0'), ...number(ms), ...number(0), ...number(0), ...number(0), ...name]);

test('the chapters of an MP3 file are read past its cover, whatever way their names are written', async () => {
  const frames = [
    ...frame('APIC', Array(70_000).fill(7)),
    ...chapter(0, frame('TIT2', [1, 0xff, 0xfe, 0xd6, 0, 0x6c, 0, 0, 0])),
    ...chapter(61_000, frame('TIT2', [3, 0xc3, 0x96, 0x6c])),
    ...chapter(122_000, frame('TIT2', [0, 0xd6, 0x6c, 0])),
    ...chapter(183_000, []),
    ...Array(50).fill(0),
  ];
  const size = [21, 14, 7, 0].map((bits) => (frames.length >>> bits) & 127);
  const file = new Uint8Array([...letters('ID3'), 3, 0, 0, ...size, ...frames, 0xff, 0xfb]);
  let bytesRead = 0;
  const chapters = await chaptersInTag(async (from, length) => {
    bytesRead += length;
    return viewOf(file.subarray(from, from + length));
  });
  expect(chapters).toEqual([
    { StartPositionTicks: 0, Name: 'Öl' },
    { StartPositionTicks: 610_000_000, Name: 'Öl' },
    { StartPositionTicks: 1_220_000_000, Name: 'Öl' },
    { StartPositionTicks: 1_830_000_000, Name: undefined },
  ]);
  expect(bytesRead).toBeLessThan(1000);
});
