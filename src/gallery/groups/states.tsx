/*
 * Shows what a page displays when it has failed, is empty or is still loading. Failures and empty
 * results are fixed examples whose buttons raise a toast. The loading examples are separate: one
 * switches between placeholder and content by a button, while the grid and item skeletons stay as
 * they are.
 */
import { useState } from 'react';
import { View } from 'react-native';
import { useLayout } from '@/theme/layout';
import { Button } from '@/ui/button';
import { DetailSkeleton, FadeInAfterLoad, GridSkeleton, LoadingState } from '@/ui/skeletons';
import { EmptyState, ErrorState } from '@/ui/states';
import { toast } from '@/ui/toast';
import { Section } from '../parts';

const retry = () => toast('Trying again', { icon: 'arrow.clockwise' });

/**
 * The errors come in two forms, a plain object with a status and an Error with a message, since
 * ErrorState is given either.
 */
export function States() {
  return (
    <>
      <Section title="Failed">
        <ErrorState error={{ status: 404 }} onRetry={retry} />
        <ErrorState error={new Error('Network Error')} onRetry={retry} />
        <ErrorState compact error={{ status: 404 }} onRetry={retry} />
      </Section>
      <Section title="Empty">
        <EmptyState icon="heart" title="No favourites yet" />
        <EmptyState
          icon="magnifyingglass"
          title="Nothing found"
          message="No film, show or song has this name. Try a shorter one."
          action={{ title: 'Clear search', onPress: retry }}
        />
      </Section>
    </>
  );
}

export function Loading() {
  const { contentWidth, gutter } = useLayout();
  // One flag both drives the fade and picks the child, so the two change in the same render. The
  // minimum height of 260 around them keeps the sections below from moving up when the content is
  // shorter than that.
  const [loading, setLoading] = useState(true);
  return (
    <>
      <Section title="A list, then what was loaded">
        <Button
          title={loading ? 'Loaded' : 'Load again'}
          variant="tonal"
          onPress={() => setLoading(!loading)}
        />
        <View style={{ minHeight: 260 }}>
          <FadeInAfterLoad loading={loading}>
            {loading ? <LoadingState rows={4} /> : <EmptyState icon="checkmark" title="Here it is" />}
          </FadeInAfterLoad>
        </View>
      </Section>
      <Section title="A grid">
        <GridSkeleton shape="poster" width={contentWidth - 2 * gutter} title="Films" />
      </Section>
      <Section title="An item">
        <DetailSkeleton />
      </Section>
    </>
  );
}
