export * from '../../Common/segments';
