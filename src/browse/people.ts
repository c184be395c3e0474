import type { BaseItemDto, BaseItemPerson } from '@jellyfin/sdk/lib/generated-client/models';

/** Somebody of an item's cast or crew, as an item that a tile can show. */
export function personToItem(person: BaseItemPerson): BaseItemDto {
  const { Id, Name, PrimaryImageTag, ImageBlurHashes } = person;
  const role = person.Role || person.Type;
  return {
    Id,
    Name,
    Type: 'Person',
    ImageTags: PrimaryImageTag ? { Primary: PrimaryImageTag } : {},
    ImageBlurHashes: ImageBlurHashes ?? undefined,
    ...(role && { Overview: role }),
  };
}
