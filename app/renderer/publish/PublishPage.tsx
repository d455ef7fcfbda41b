/*
 * Shows the publishing page, with a calendar and a performance view to switch between and the
 * channel chip in the header. Opening the page loads the state kept under ACCOUNT, the same key
 * that the chip reads.
 */
import { Tab } from '@vantora/kit/controls/Tab.tsx';
import { TabList } from '@vantora/kit/controls/TabList.tsx';
import { useEffect, useState } from 'react';
import { track } from '../frame/reports.ts';
import { ChannelChip } from './account/ChannelChip.tsx';
import { CalendarView } from './calendar/CalendarView.tsx';
import { PerformanceView } from './insights/PerformanceView.tsx';
import { ACCOUNT, openPublish } from './publishStore.ts';

/** Everything that went out, or was meant to, whatever project it came from. */
export function PublishPage() {
  const [view, setView] = useState<'calendar' | 'performance'>('calendar');
  // The empty list ties this to mounting, so switching views neither loads again nor counts as
  // another visit.
  useEffect(() => {
    void openPublish(ACCOUNT, '');
    track('publish_page_opened');
  }, []);
  // Just the chosen view is mounted, so local state in the other is lost on switching.
  return (
    <main className="flex min-w-0 flex-1 flex-col overflow-y-auto px-7 pt-6 pb-5 narrow:px-[22px]">
      <header className="flex min-h-home flex-none items-center gap-4">
        <h1 className="cut-wide text-[24px] font-title">Publish</h1>
        <TabList label="Publish view" value={view} onChange={setView}>
          <Tab value="calendar">Calendar</Tab>
          <Tab value="performance">Performance</Tab>
        </TabList>
        <span className="ml-auto">
          <ChannelChip />
        </span>
      </header>
      {view === 'calendar' ? <CalendarView /> : <PerformanceView />}
    </main>
  );
}
