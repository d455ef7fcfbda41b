import { createHostSlot } from './hostSlot.ts';

/**
 * Each member is declared by whoever binds it, beside the code it stands for:
 *
 *   declare module '@vantora/renderer/frame/hosts/hosts.ts' {
 *     interface ChatHost { listMoments: () => Moment[] }
 *   }
 */
export interface AppHost {}
export interface ChatHost {}
export interface BillingHost {}
export interface MomentCardsHost {}
export interface PageHost {}
export interface ProjectScreenHost {}
export interface ProjectViewHost {}
export interface SettingsHost {}
export interface VoicesHost {}

export const { host: appHost, bind: bindAppHost } = createHostSlot<AppHost>(
  (member) => `The app root reads ${member} only after its app binds it (bindAppHost).`,
);
export const { host: chatHost, bind: bindChatHost } = slot<ChatHost>('chatHost');
export const { host: billingHost, bind: bindBillingHost } = slot<BillingHost>('billingHost');
export const { host: momentCardsHost, bind: bindMomentCardsHost } = slot<MomentCardsHost>('momentCardsHost');
export const { host: pageHost, bind: bindPageHost } = slot<PageHost>('pageHost');
export const { host: projectScreenHost, bind: bindProjectScreenHost } = slot<ProjectScreenHost>('projectScreenHost');
export const { host: projectViewHost, bind: bindProjectViewHost } = slot<ProjectViewHost>('projectViewHost');
export const { host: settingsHost, bind: bindSettingsHost } = slot<SettingsHost>('settingsHost');
export const { host: voicesHost, bind: bindVoicesHost } = slot<VoicesHost>('voicesHost');

function slot<Members extends object>(name: string) {
  return createHostSlot<Members>((member) => `${name}.${member} is read before anything binds it.`);
}
