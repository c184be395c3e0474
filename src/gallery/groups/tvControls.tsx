/*
 * Shows the television buttons in their variants, with toolbar items and tabs added when the
 * modern look is on. Most presses do nothing; the toggles and tabs change local state, so that
 * their active look can be seen to move. The modern controls sit in their own component, which
 * isn't mounted in the other look.
 */
import { useState } from 'react';
import { useLayout } from '@/theme/layout';
import { tvm } from '@/theme/tv';
import { isTvModern } from '@/theme/tvLook';
import { TvButton, TvIconButton, TvTab, TvToolbarItem } from '@/ui/tvButtons';
import { TvPageTitle, TvToolbarRow } from '@/ui/tvPageFrame';
import { Line, Section } from '../parts';

const press = () => {};
/**
 * Worked out once when the module loads, so it relies on `isTvModern` being settled by then. The
 * modern look sets the button and its glyph separately; the other gives one size of 40 and leaves
 * the glyph to the button.
 */
const glyph = isTvModern ? { size: tvm.size.railItem, glyph: tvm.size.actionIcon } : { size: 40 };

export function TvControls() {
  // Shuffle and Repeat read this one flag in opposite ways, so exactly one is active and pressing
  // either swaps them.
  const [on, setOn] = useState(true);
  return (
    <>
      <Section title="TvButton">
        <Line>
          <TvButton label="Play" icon="play.fill" variant="primary" onPress={press} />
          <TvButton label="Resume" icon="play.fill" variant="primary" progress={0.4} onPress={press} />
          <TvButton label="From the start" icon="arrow.counterclockwise" onPress={press} />
          <TvButton label="Watched a little" progress={0.01} onPress={press} />
          <TvButton label="Favourite" icon="heart.fill" active onPress={press} />
        </Line>
      </Section>
      <Section title="TvIconButton">
        <Line>
          <TvIconButton icon="backward.end.fill" label="Previous" {...glyph} plain onPress={press} />
          <TvIconButton icon="play.fill" label="Play" {...glyph} onPress={press} />
          <TvIconButton icon="shuffle" label="Shuffle" {...glyph} active={on} onPress={() => setOn(!on)} />
          <TvIconButton icon="repeat" label="Repeat" {...glyph} active={!on} onPress={() => setOn(!on)} />
        </Line>
      </Section>
      {isTvModern && <Modern />}
    </>
  );
}

const TABS = ['Films', 'Series', 'Collections', 'Favourites'];

/**
 * The two filter items share a flag the same way as the icon buttons above. Sort and Genre pass no
 * `on` at all, while 'Clear filters' passes a fixed false.
 */
function Modern() {
  const { gutter } = useLayout();
  // The selected tab is known by its label, so the starting value must be one of TABS and the
  // labels must be unique.
  const [tab, setTab] = useState('Films');
  const [on, setOn] = useState(true);
  return (
    <>
      <Section title="TvToolbarItem">
        <TvToolbarRow inset={gutter}>
          <TvToolbarItem label="Sort" value="Date added" onPress={press} />
          <TvToolbarItem label="Genre" value="Any" onPress={press} />
          <TvToolbarItem value="Favourites" on={on} onPress={() => setOn(!on)} />
          <TvToolbarItem value="Unwatched" on={!on} onPress={() => setOn(!on)} />
          <TvToolbarItem value="Clear filters" on={false} onPress={press} />
        </TvToolbarRow>
      </Section>
      <Section title="TvPageTitle, TvTab">
        <TvPageTitle title="Library" />
        <TvToolbarRow inset={gutter} tabs>
          {TABS.map((label) => (
            <TvTab key={label} label={label} selected={label === tab} onPress={() => setTab(label)} />
          ))}
        </TvToolbarRow>
      </Section>
    </>
  );
}
