// What each feature adds to places that aren't its own.
import '@/actions/faces';
import '@/admin/faces';
import '@/downloadpages/faces';
import '@/extensionpages/faces';
import '@/home/faces';
import '@/invites/faces';
import '@/library/faces';
import '@/livetv/faces';
import '@/music/faces';
import '@/nowplaying/faces';
import '@/playlists/faces';
import '@/preferences/faces';
import '@/remotepages/faces';
import '@/search/faces';
import '@/servers/faces';
import '@/togetherpages/faces';
import '@/updates/faces';
