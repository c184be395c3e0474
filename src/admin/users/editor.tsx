import type { UserDto, UserPolicy } from '@jellyfin/sdk/lib/generated-client/models';
import { useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { useTabBottomPadding } from '@/browse/tabBar';
import { usePageParams } from '@/navigation/params';
import { isTV } from '@/theme/flags';
import { useLayout } from '@/theme/layout';
import { useStyles, useTheme } from '@/theme/theme';
import { sizes } from '@/theme/tokens';
import { TvButtonRow, TvFocusGuide } from '@/tvfocus/page';
import { Avatar } from '@/ui/avatar';
import { Button } from '@/ui/button';
import { joined } from '@/ui/format';
import { LoadingState } from '@/ui/skeletons';
import { EmptyState, ErrorState } from '@/ui/states';
import { Card, Columns, useAdminWide } from '../kit/layout';
import { Badge } from '../kit/marks';
import { AdminGate, AdminPage } from '../kit/page';
import { gap, length, makeAdminStyles } from '../kit/styles';
import { adminKeys } from '../live';
import { useLibraries } from '../sections/libraries';
import type { AdminTarget } from '../useAdminAccess';
import { useAdminAction } from '../useAdminAction';
import { AccountGroup, DeleteGroup } from './account';
import {
  afterSaving,
  buildPolicyUpdate,
  describeChanges,
  draftFrom,
  type Edited,
  editPolicy,
  idsOf,
  isGone,
  type PolicyEdits,
  policyDiff,
  rebaseEdits,
  settleLibraries,
} from './policyRules';
import { AllowedGroup, LibraryAccessGroup, LimitsGroup } from './rights';
import { pictureOf, useLastSeen, useUsers } from './user';

const RATINGS_FRESH_MS = 60 * 60_000;
const FOLDERS_FRESH_MS = 30_000;
/** From this width on, an editor beside the list of users has two columns as well. */
const EMBEDDED_WIDE = 1280;

const useParentalRatings = (target: AdminTarget) =>
  useQuery({
    queryKey: adminKeys.ratings(target),
    queryFn: target.api.parentalRatings,
    staleTime: RATINGS_FRESH_MS,
  });

export function AdminUserScreen() {
  const { serverId, userId = '' } = usePageParams<{ serverId: string; userId: string }>();
  return (
    <AdminGate serverId={serverId} title="User">
      {(target) => <UserEditor key={userId} target={target} userId={userId} />}
    </AdminGate>
  );
}

const useMediaFolders = (target: AdminTarget) =>
  useQuery({
    queryKey: [...adminKeys.libraries(target), 'folders'],
    queryFn: target.api.mediaFolders,
    staleTime: FOLDERS_FRESH_MS,
  });

type EditorProps = { target: AdminTarget; userId: string; embedded?: boolean };

export function UserEditor({ target, userId, embedded = false }: EditorProps) {
  const { data, error, isError, refetch } = useUsers(target);
  if (!data) return isError ? <ErrorState error={error} onRetry={refetch} /> : <LoadingState rows={6} />;
  const user = data.find(({ Id }) => Id === userId);
  if (!user?.Policy)
    return (
      <EmptyState
        icon="person"
        title="This user does not exist any more"
        message="Someone deleted the user, or the list changed."
      />
    );
  return <Editor target={target} user={user} policy={user.Policy} embedded={embedded} />;
}

function Editor({
  target,
  user,
  policy,
  embedded,
}: {
  target: AdminTarget;
  user: UserDto;
  policy: UserPolicy;
  embedded: boolean;
}) {
  const { contentWidth } = useLayout();
  const isWide = useAdminWide() && (!embedded || contentWidth >= EMBEDDED_WIDE);
  const libraries = useLibraries(target, false);
  const folders = useMediaFolders(target);
  const ratings = useParentalRatings(target);
  const actions = useAdminAction();
  const [edited, setEdited] = useState<Edited>({ edits: {}, seen: policy });

  const name = user.Name || 'this user';
  const libraryIds = idsOf(libraries.data);
  const editsFor = (now: UserPolicy, own = edited) => rebaseEdits(own, now, libraryIds);
  const edits = editsFor(policy);
  const changes = policyDiff(policy, edits);
  const draft = { ...draftFrom(policy), ...edits };
  const edit = (patch: PolicyEdits) =>
    setEdited((now) => ({ edits: editPolicy(policy, editsFor(policy, now), patch), seen: policy }));
  const save = async () => {
    const id = user.Id ?? '';
    const work = async () => {
      const listed = edits.EnabledFolders && (await target.api.libraries());
      await target.api.updatePolicy(id, (now) => {
        const own = editsFor(now);
        const settled = listed ? settleLibraries(own, now, libraryIds, listed, folders.data) : own;
        return buildPolicyUpdate(now, settled, ratings.data);
      });
    };
    const success = `Saved ${describeChanges(changes)} for ${name}`;
    const invalidate = [adminKeys.users(target), adminKeys.libraries(target)];
    const saved = await actions.run('policy', work, { success, invalidate });
    if (saved) setEdited((now) => afterSaving(now, edited.edits));
  };

  const account = { user, name, target, actions };
  const isOwn = user.Id === target.userId;
  const header = <HeaderCard user={user} target={target} name={name} />;
  const rights = (
    <>
      <LibraryAccessGroup
        draft={draft}
        edit={edit}
        policy={policy}
        libraries={libraries.data}
        libraryIds={libraryIds}
        hasLost={
          !policy.EnableAllFolders && !!policy.EnabledFolders?.some(isGone(libraries.data, folders.data))
        }
        failed={libraries.isError}
      />
      <AllowedGroup draft={draft} edit={edit} />
      <LimitsGroup draft={draft} edit={edit} ratings={ratings.data} failed={ratings.isError} />
    </>
  );
  const accountGroups = (
    <>
      <AccountGroup {...account} />
      {!isOwn && <DeleteGroup {...account} embedded={embedded} />}
    </>
  );
  return (
    <View style={styles.editor}>
      {/* The focus is back at the row that was changed once the bar below has gone. */}
      <TvFocusGuide autoFocus style={styles.editor}>
        <AdminPage target={target} title={embedded ? undefined : name} wide={isWide}>
          <Columns
            wide={isWide}
            leftWidth={embedded ? 0.5 : 0.42}
            left={
              <>
                {header}
                {isWide ? accountGroups : rights}
              </>
            }
            right={isWide ? rights : accountGroups}
          />
        </AdminPage>
      </TvFocusGuide>
      {changes.length > 0 && (
        <SaveBar
          changes={describeChanges(changes)}
          busy={actions.busy('policy')}
          onDiscard={() => setEdited({ edits: {}, seen: policy })}
          onSave={save}
        />
      )}
    </View>
  );
}

function HeaderCard({ user, target, name }: { user: UserDto; target: AdminTarget; name: string }) {
  const admin = useStyles(makeAdminStyles);
  const { active, signedIn } = useLastSeen(user);
  const { IsAdministrator, IsDisabled } = user.Policy ?? {};
  return (
    <Card>
      <View style={admin.line}>
        <Avatar session={pictureOf(target, user)} size={length(52, 96)} />
        <View style={admin.fill}>
          <Text numberOfLines={2} style={admin.title}>
            {name}
          </Text>
          <Text style={admin.note}>{joined(`Active ${active}`, signedIn && `Signed in ${signedIn}`)}</Text>
        </View>
      </View>
      <View style={admin.wrap}>
        {IsAdministrator && <Badge label="Admin" tone="accent" icon="checkmark.shield" />}
        {IsDisabled ? (
          <Badge label="Disabled" tone="danger" icon="nosign" />
        ) : (
          <Badge label="Enabled" tone="success" />
        )}
        {user.HasPassword === false && <Badge label="No password" tone="warning" icon="key" />}
      </View>
    </Card>
  );
}

/** Stands below the page, where it is seen from every row. */
function SaveBar({
  changes,
  busy,
  onDiscard,
  onSave,
}: {
  changes: string;
  busy: boolean;
  onDiscard: () => void;
  onSave: () => void;
}) {
  const { c } = useTheme();
  const admin = useStyles(makeAdminStyles);
  // A TV may cut off the edge of the picture.
  const { safe, gutter } = useLayout();
  const paddingBottom = useTabBottomPadding(Math.max(gap.items, safe.y));
  return (
    <View
      style={[
        styles.bar,
        { paddingBottom, paddingRight: isTV ? gutter : gap.padding },
        { backgroundColor: c.surface, borderTopColor: c.separator },
      ]}
    >
      <Text accessibilityLiveRegion="polite" numberOfLines={2} style={[admin.text, styles.changes]}>
        {`Not saved: ${changes}`}
      </Text>
      {/* A TV's focus enters at the first one, which stands last. */}
      <TvButtonRow style={[admin.line, styles.fromTheEnd]}>
        <Button title="Save changes" variant="small" loading={busy} onPress={onSave} />
        <Button title="Discard" variant="smallTonal" onPress={onDiscard} />
      </TvButtonRow>
    </View>
  );
}

const styles = StyleSheet.create({
  editor: { flex: 1 },
  bar: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'flex-end',
    gap: gap.items,
    paddingTop: gap.items,
    paddingHorizontal: gap.padding,
    borderTopWidth: sizes.hairline,
  },
  fromTheEnd: { flexDirection: 'row-reverse', flexWrap: 'wrap', flexShrink: 1 },
  changes: { flexGrow: 1, flexShrink: 1, flexBasis: length(180, 300) },
});
