import { Image } from 'expo-image';
import { PixelRatio, Text, View } from 'react-native';
import type { Session } from '@/accounts/session';
import { font } from '@/theme/text';
import { useTheme } from '@/theme/theme';
import { mediaColors, type } from '@/theme/tokens';
import { fallbackArt, initials } from './art';
import { buildUserImageUrl, imageSource } from './imageRules';

export type AvatarUser = Pick<Session, 'serverId' | 'serverUrl' | 'userId' | 'userName' | 'userImageTag'> & {
  key: Session['key'] | null;
};

/** A user's picture, or the first letter of the name on a disc of the name's colour. */
export function Avatar({ session: user, size }: { session: AvatarUser; size: number }) {
  const { c } = useTheme();
  const disc = { width: size, height: size, borderRadius: size / 2 };
  if (user.userImageTag) {
    const server = { baseUrl: user.serverUrl, key: user.key, serverId: user.serverId };
    const pixels = PixelRatio.getPixelSizeForLayoutSize(size);
    return (
      <Image
        source={imageSource(buildUserImageUrl(server, user.userId, user.userImageTag, pixels), server)}
        style={[disc, { backgroundColor: c.surface2 }]}
        contentFit="cover"
        recyclingKey={`${user.serverId}.${user.userId}`}
        accessible={false}
      />
    );
  }
  const [letter] = initials(user.userName);
  return (
    <View
      style={[
        disc,
        {
          backgroundColor: fallbackArt(user.userName, user.userId).from,
          alignItems: 'center',
          justifyContent: 'center',
        },
      ]}
    >
      <Text
        allowFontScaling={false}
        style={[
          font(type.headline),
          { color: mediaColors.white, fontSize: size * 0.42, lineHeight: size * 0.5, letterSpacing: 0 },
        ]}
      >
        {letter}
      </Text>
    </View>
  );
}
