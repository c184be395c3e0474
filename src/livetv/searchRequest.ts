// The player asks Live TV to open its search. Whichever of its screens comes up next takes the request.

let isRaised = false;

export const requestChannelSearch = (): void => {
  isRaised = true;
};
export const channelSearchPending = (): boolean => isRaised;
export function takeChannelSearch(): boolean {
  const wasRaised = isRaised;
  isRaised = false;
  return wasRaised;
}
