// What each feature adds to places that aren't its own. Live TV, music and search wait for their first pages.
import '@/actions/faces';
import '@/admin/faces';
import '@/extensionpages/faces';
import '@/home/faces';
import '@/invites/faces';
import '@/library/faces';
import '@/nowplaying/faces';
import '@/playlists/faces';
import '@/preferences/faces';
import '@/remotecontrol/faces';
import '@/rooms/faces';
import '@/saved/faces';
import '@/servers/faces';
import '@/updates/faces';
