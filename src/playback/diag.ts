export * from '@/basics/diag';
