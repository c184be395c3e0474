export { GenreScreen as default } from '@/details/genreScreen';
