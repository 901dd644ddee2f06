-- Silver can be traded now, so the next save of each character counts it against its credit, as it does gold.
update characters set bound = (bound::jsonb || jsonb_build_object('silver', silver))::json where bound is not null;
update characters set silver = 0 where silver > 0;
